/*
 * Maps the service's small configuration documents between JSON and structs, most of them by a
 * plain list of their members. CabinetLinksConfig does more: fields() trims what it read, drops
 * blank texts and splits the captions by link, so that label() can rely on a stored caption having
 * text.
 */
#include "TAVICore/content/RemoteConfig.h"

#include "Platform/json/Json.h"

JSON_FIELDS(LegalDocumentsResponse, success, privacyPolicy, termsOfService, licenseAgreement)
JSON_FIELDS(VersionGateConfig, minVersion, policy, allowDismiss, message, storeUrl, latestVersion, latestVersionDirect,
            latestMinOs, latestMinOsDirect, latestUnavailableTerritories, promptEachEntry)
JSON_FIELDS(VpnInfraIPsResponse, ips)
JSON_FIELDS(SDKProviderConfig, enabled, appId, clientToken, displayName)
JSON_FIELDS(SDKConfig, facebook, tiktok, snapchat)
JSON_FIELDS(SDKConfigResponse, success, config)

void CabinetLinksConfig::fields(JsonFields &json)
{
    using Captions = QMap<QString, std::optional<QString>>;
    QMap<QString, Captions> labels;
    json.lenient(NAMED(web, telegram, webLabel, telegramLabel, telegramUrl, labels));

    // A text that is missing, empty or only spaces ends without a value, so "  " and null look
    // alike to label().
    for (auto *text : {&webLabel, &telegramLabel, &telegramUrl}) {
        *text = text->value_or("").trimmed();
        if ((*text)->isEmpty())
            text->reset();
    }
    const auto captionsOf = [&](const QString &link) {
        const Captions all = labels.value(link);
        QMap<QString, QString> captions;
        // A null or blank caption is left out instead of stored, or label() would stop at it and
        // not go on to the next language.
        for (auto caption = all.begin(); caption != all.end(); ++caption) {
            if (const QString text = caption->value_or("").trimmed(); !text.isEmpty())
                captions.insert(caption.key(), text);
        }
        return captions;
    };
    webLabels = captionsOf("web");
    telegramLabels = captionsOf("telegram");
}

std::optional<QString> CabinetLinksConfig::label(bool web, const QString &languageCode) const
{
    const auto &labels = web ? webLabels : telegramLabels;
    // For "de-AT" the order is "de-AT", "de", "en", then the caption without a language.
    for (const auto &language : {languageCode, languageCode.left(2).toLower(), QString("en")}) {
        if (labels.contains(language))
            return labels[language];
    }
    return web ? webLabel : telegramLabel;
}
