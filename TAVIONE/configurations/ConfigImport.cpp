/*
 * Sorts pasted text into a tunnel's link, which is stored at once, or the https address of a
 * service subscription, which is fetched first. Everything else is refused as a wrong format.
 * After the fetch the account and the store are checked again, since both may have changed during
 * the wait, and only then is the source written.
 */
#include "TAVIONE/configurations/ConfigImport.h"

#include "Platform/texts/PlainAddress.h"
#include "Platform/texts/Texts.h"
#include "TAVICore/account/AccountEpoch.h"
#include "TAVICore/brand/BrandInfo.h"
#include "TAVICore/brand/ServiceSites.h"
#include "TAVICore/configurations/SubscriptionAPI.h"
#include "TAVICore/configurations/SubscriptionStore.h"
#include "TAVICore/tunnel/ConfigLink.h"

QString ConfigImportError::errorDescription() const
{
    return kind == alreadyImported ? localized("configs_already_imported") : localized("configs_invalid_format");
}

static bool isServiceSubscriptionURL(const QString &text)
{
    const QUrl url(text, QUrl::StrictMode);
    // The dots in front make the comparison go by whole labels: "example.com" and "a.example.com"
    // are within "example.com", "notexample.com" is not.
    const auto isWithin = [host = '.' + url.host()](const QString &domain) { return host.endsWith('.' + domain); };
    return url.scheme() == "https"
        && (url.host(QUrl::FullyEncoded) == BrandInfo::apiHost()
            || std::ranges::any_of(ServiceSites::domains(), isWithin))
        && (url.path().startsWith("/api/vpn/subscription/") || url.path().startsWith("/api/mobile/vpn/"));
}

static bool isSupportedConfigString(const QString &text)
{
    const auto link = ConfigLink::parse(text);
    return isConfigLink(text) && link && !link->host.isEmpty();
}

Task<> importSubscription(QString pasted)
{
    auto &store = SubscriptionStore::shared();
    auto text = pasted.trimmed();
    // A link's password may hold any sign, so only what can't be read as it is loses the unseen ones.
    if (!isSupportedConfigString(text))
        text = plainAddress(text).trimmed();
    if (isSupportedConfigString(text))
        co_return store.addThirdPartyConfig(text);
    if (!isServiceSubscriptionURL(text))
        throw ConfigImportError(ConfigImportError::invalidFormat);
    const auto refuseKnown = [&] {
        if (store.subscriptionExists(text))
            throw ConfigImportError(ConfigImportError::alreadyImported);
    };

    // Refusing a known address here saves the fetch.
    refuseKnown();
    // Taken before the wait, so that a list asked for under one account is not stored under
    // another.
    const AccountEpoch asked;
    const auto list = co_await api::fetchSubscriptionConfigsWithName(text);
    if (!asked.isCurrent())
        throw TaskCancelled();
    if (list.configs.isEmpty())
        throw ConfigImportError(ConfigImportError::invalidFormat);
    // Another import may have stored the same address while this one waited.
    refuseKnown();

    // A name in the address comes before the one in the service's answer, and the general text is
    // the last resort.
    const auto name =
        SubscriptionStore::extractDisplayName(text).value_or(list.name.value_or(localized("configs_imported_name")));
    auto source = store.addSubscription(text, name, false, false);
    source.configStrings = list.configs;
    store.updateSubscription(source);
}
