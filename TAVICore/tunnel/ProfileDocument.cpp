#include "TAVICore/tunnel/ProfileDocument.h"

#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/tunnel/ServiceChannel.h"
#include "TAVICore/tunnel/TrustZuriruConfig.h"

namespace {

constexpr auto documentKey = "config";
constexpr auto entryKey = "entry";

/// The lines from the user's to the password's, as they stand in a document.
QString linesOf(const VPNEntriesCredentials &credentials)
{
    const TrustZuriruConfig config{.endpoint = {.username = credentials.username, .password = credentials.password}};
    static const QRegularExpression lines("\nusername = .*?\npassword = .*?\n",
                                          QRegularExpression::DotMatchesEverythingOption);
    return lines.match(config.tomlString()).captured();
}

VPNEntriesCredentials credentialsOf(qint64 entry)
{
    if (const auto block = VPNEntries::shared().current(); block && block->credentials)
        return *block->credentials;
    // The service channel may have handed over to a link before any block was fetched.
    const auto cached = cachedPersonalConfig().value_or(QString());
    const auto config =
        TrustZuriruConfig::entryNumber(cached) == entry ? TrustZuriruConfig::parse(cached) : std::nullopt;
    return config ? VPNEntriesCredentials{config->endpoint.username, config->endpoint.password}
                  : VPNEntriesCredentials();
}

} // namespace

ProfileDocument::ProfileDocument(TrustZuriruConfig config, std::optional<qint64> entry) : entry(entry)
{
    if (entry)
        config.endpoint.username = config.endpoint.password = QString();
    text = config.tomlString();
}

void ProfileDocument::storeIn(Configuration &configuration) const
{
    removeFrom(configuration);
    configuration[documentKey] = text;
    if (entry)
        configuration[entryKey] = QString::number(*entry);
}

void ProfileDocument::removeFrom(Configuration &configuration)
{
    configuration.remove(documentKey);
    configuration.remove(entryKey);
}

std::optional<QString> ProfileDocument::readFrom(const Configuration &configuration)
{
    if (!configuration.contains(documentKey))
        return std::nullopt;
    auto text = configuration[documentKey];
    if (configuration.contains(entryKey))
        text.replace(linesOf({}), linesOf(credentialsOf(configuration[entryKey].toLongLong())));
    return text;
}

bool ProfileDocument::lacksCredentials(const QString &document)
{
    return document.contains(linesOf({}));
}
