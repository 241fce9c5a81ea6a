/*
 * Loads the service's legal texts and remembers the latest of each type with its language and
 * time. A call is answered from that cache while the entry is fresh and in the present language.
 * Otherwise the service is asked; its reply carries all three texts, of which only the wanted one
 * is kept.
 */
#include "TAVIONE/legal/LegalDocuments.h"

#include "Platform/texts/Texts.h"
#include "Platform/time/Clock.h"
#include "Platform/world/World.h"
#include "TAVICore/brand/BrandConfig.h"
#include "TAVICore/content/ContentAPI.h"
#include "TAVICore/language/LocalizationManager.h"

const QStringList &textsOf(LegalDocumentType)
{
    static const QStringList texts{textKey("privacy_policy"), textKey("terms_of_service"),
                                   textKey("license_agreement")};
    return texts;
}

LegalDocuments &LegalDocuments::shared()
{
    return World::shared<LegalDocuments>();
}

QUrl LegalDocuments::brandAddress(LegalDocumentType type)
{
    const auto &brand = BrandConfig::current();
    // In the order of LegalDocumentType, whose value is the index.
    return std::array{brand.privacyURL, brand.termsURL, QUrl()}[size_t(type)];
}

Task<QString> LegalDocuments::load(LegalDocumentType type)
{
    constexpr auto lifetime = 24h;
    const auto language = LocalizationManager::shared().apiLanguageCode().section('-', 0, 0);
    // An entry whose age isn't known counts as a full day old and is fetched anew.
    if (const auto known = cache_.constFind(type); known != cache_.cend() && known->language == language
        && Clock::shared().ageOf(known->fetchedAt).value_or(lifetime) < lifetime)
        co_return known->fragment;

    const auto reply = co_await api::fetchLegalDocuments();
    const std::array fragments{reply.privacyPolicy, reply.termsOfService, reply.licenseAgreement};
    const auto fragment = fragments[size_t(type)].value_or(QString());
    // An empty text isn't remembered, so the next call asks again.
    if (!fragment.isEmpty())
        cache_[type] = {fragment, Clock::shared().now(), language};
    co_return fragment;
}
