/*
 * Takes a card's button to its destination: the account's pages, a page of the service's website,
 * another web page, or a LinkArrived message for other schemes. For the first two, mintLink() asks
 * the service for a signed-in link while the opening coroutine waits in tasks_. They differ when
 * no link comes: the cabinet shows a message, while a website page opens as it is. An AccountEpoch
 * taken before the wait tells whether the account is still the one that asked.
 */
#include "TAVIONE/cards/CardActions.h"

#include "Platform/desktop/Desktop.h"
#include "Platform/texts/Texts.h"
#include "Platform/world/World.h"
#include "TAVICore/account/AccountAPI.h"
#include "TAVICore/account/AccountEpoch.h"
#include "TAVICore/api/APIError.h"
#include "TAVICore/brand/BrandConfig.h"
#include "TAVICore/brand/ServiceSites.h"
#include "TAVICore/content/HomeContent.h"
#include "TAVICore/language/LocalizationManager.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVIONE/shell/AppMessages.h"
#include "TAVIUIKit/messages/MacFeedbackCenter.h"

namespace {

bool isServiceWebsiteURL(const QUrl &url)
{
    const auto domain = ServiceSites::websiteDomain();
    return url.scheme() == "https" && (url.host() == domain || url.host() == "www." + domain);
}

QString appendingWebLinkParameters(QUrl url)
{
    // Earlier from and lang items are removed so that neither appears twice: lang=en&id=5 keeps
    // id=5, then gets from=macos and the current language. The query stays encoded throughout, so
    // an escaped ampersand inside a value doesn't split it.
    auto items = url.query(QUrl::FullyEncoded).split('&', Qt::SkipEmptyParts);
    items.removeIf([](const QString &item) { return QStringList{"from", "lang"}.contains(item.section('=', 0, 0)); });
    items << "from=macos" << "lang=" + ServiceSites::language(LocalizationManager::shared().currentLanguageCode());
    url.setQuery(items.join('&'));
    return url.toString(QUrl::FullyEncoded);
}

/// Empty when the service gives none that may carry a sign-in, or the person is no longer the one who asked.
Task<QString> mintLink(QString source, std::optional<QString> to)
{
    // Taken before the wait; made afterwards, it would match whoever is signed in by then.
    const AccountEpoch asked;
    const QUrl url((co_await api::generateAuthDeeplink(source, to)).url.value_or(""));
    const bool isUsable = asked.isCurrent() && url.scheme() == "https" && !url.host().isEmpty();
    co_return isUsable ? appendingWebLinkParameters(url) : QString();
}

void tellOfCabinet(const QString &message)
{
    MacFeedbackCenter::shared().show({.kind = SystemMessageKind::Error,
                                      .title = localized("cabinet_link_site"),
                                      .message = message,
                                      .primaryLabel = localized("ok")},
                                     "cabinet");
}

Task<> openCabinet(QString source)
{
    const AccountEpoch asked;
    QString link;
    try {
        link = co_await mintLink(source, std::nullopt);
        if (link.isEmpty())
            AppLogger::app.error("[Cards] Cabinet link came back empty");
    } catch (const APIError &error) {
        AppLogger::app.error("[Cards] Failed to mint cabinet link: %@", error.what());
    }
    // mintLink() also gives an empty link when the account has changed, and that case must end
    // without a message.
    if (!asked.isCurrent())
        co_return;
    if (link.isEmpty())
        co_return tellOfCabinet(localized("auth_error_service_unreachable"));
    AppLogger::app.info("[Cards] Opening personal cabinet via one-time link");
    // The link is opened first, and knowsBrowser() is asked only if that succeeded. If either says
    // no, the message gives a plain address to visit by hand: the cabinet's, or the website's for
    // a brand without one.
    if (auto &desktop = Desktop::shared(); !desktop.openPrivately(link) || !desktop.knowsBrowser()) {
        const auto &brand = BrandConfig::current();
        const auto &page = brand.cabinetURL.isEmpty() ? brand.websiteURL : brand.cabinetURL;
        tellOfCabinet(localized("cabinet_no_browser", page.toString()));
    }
}

Task<> openSiteViaOneTimeLink(QUrl page)
{
    // The service is told where to land after the sign-in: a page ending in /help?id=3 passes just
    // that, and one with neither path nor query passes a single slash.
    const auto path = page.path(QUrl::FullyEncoded), query = page.query(QUrl::FullyEncoded);
    QString link;
    try {
        link = co_await mintLink("site_card", (path.isEmpty() ? "/" : path) + (query.isEmpty() ? "" : '?' + query));
        if (link.isEmpty())
            AppLogger::app.error("[Cards] Site link came back empty — opening the page as is");
        else
            AppLogger::app.info("[Cards] Opening %s via one-time link", ServiceSites::websiteDomain());
    } catch (const APIError &error) {
        AppLogger::app.error("[Cards] Failed to mint site link: %@ — opening the page as is", error.what());
    }
    Desktop::shared().openPrivately(link.isEmpty() ? page.toString(QUrl::FullyEncoded) : link);
}

} // namespace

CardActions &CardActions::shared()
{
    return World::shared<CardActions>();
}

void CardActions::handleCardCTA(const MobileCardCTA &cta)
{
    const auto &brand = BrandConfig::current();
    const QUrl url(cta.value);
    // The order of the cases matters. A cabinet_web card is taken before its value is checked, so
    // the value may be empty. The test for a non-empty host is needed because a relative value and
    // a brand without a cabinet address both have an empty host and would match. The website comes
    // before general web links, which would open it without a sign-in.
    if (cta.action == "cabinet_web" || (!url.host().isEmpty() && url.host() == brand.cabinetURL.host()))
        openCabinetViaOneTimeLink("card");
    else if (!url.isValid() || url.isRelative())
        AppLogger::app.error("[Cards] CTA has invalid value: %s", cta.value);
    else if (isServiceWebsiteURL(url) && brand.code != "proxy")
        tasks_.start(openSiteViaOneTimeLink(url));
    else if (url.scheme() == "https" || url.scheme() == "http")
        Desktop::shared().openPrivately(cta.value);
    else
        post(LinkArrived{cta.value});
}

TaskOwner::Started<void> CardActions::openCabinetViaOneTimeLink(const QString &source)
{
    return tasks_.start(openCabinet(source));
}
