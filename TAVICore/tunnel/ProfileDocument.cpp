#include "TAVICore/tunnel/ProfileDocument.h"

#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/tunnel/ServiceChannel.h"
#include "TAVICore/tunnel/TrustZuriruConfig.h"

namespace {

constexpr auto documentKey = "config";
constexpr auto entryKey = "entry";

QString textOf(std::optional<qint64> entry)
{
    return entry ? QString::number(*entry) : QString();
}

/// The lines from the user's to the password's, as they stand in a document.
QString linesOf(const VPNEntriesCredentials &credentials)
{
    const TrustZuriruConfig config{.endpoint = {.username = credentials.username, .password = credentials.password}};
    static const QRegularExpression lines("\nusername = .*?\npassword = .*?\n",
                                          QRegularExpression::DotMatchesEverythingOption);
    return lines.match(config.tomlString()).captured();
}

std::optional<VPNEntriesCredentials> storedCredentials()
{
    const auto block = VPNEntries::shared().current();
    return block ? block->credentials : std::nullopt;
}

bool hasStoredCredentials(const TrustZuriruConfig &config)
{
    const auto stored = storedCredentials();
    return stored && stored->username == config.endpoint.username && stored->password == config.endpoint.password;
}

VPNEntriesCredentials credentialsOf(const QString &entry)
{
    if (const auto stored = storedCredentials())
        return *stored;
    // The service channel may have handed over to a link before any block was fetched.
    const auto cached = cachedPersonalConfig().value_or(QString());
    const auto config =
        textOf(TrustZuriruConfig::entryNumber(cached)) == entry ? TrustZuriruConfig::parse(cached) : std::nullopt;
    return config ? VPNEntriesCredentials{config->endpoint.username, config->endpoint.password}
                  : VPNEntriesCredentials();
}

} // namespace

ProfileDocument::ProfileDocument(TrustZuriruConfig config, std::optional<qint64> entryNumber)
{
    // The first connect of all goes by a fetched link, which names no entry.
    if (entryNumber || hasStoredCredentials(config)) {
        entry = textOf(entryNumber);
        config.endpoint.username = config.endpoint.password = QString();
    }
    text = config.tomlString();
}

void ProfileDocument::storeIn(Configuration &configuration) const
{
    removeFrom(configuration);
    configuration[documentKey] = text;
    if (entry)
        configuration[entryKey] = *entry;
}

void ProfileDocument::removeFrom(Configuration &configuration)
{
    configuration.remove(documentKey);
    configuration.remove(entryKey);
}

bool ProfileDocument::isOnEntry(const Configuration &configuration)
{
    return configuration.contains(entryKey);
}

std::optional<QString> ProfileDocument::readFrom(const Configuration &configuration)
{
    if (!configuration.contains(documentKey))
        return std::nullopt;
    auto text = configuration[documentKey];
    if (isOnEntry(configuration))
        text.replace(linesOf({}), linesOf(credentialsOf(configuration[entryKey])));
    return text;
}

bool ProfileDocument::lacksCredentials(const Configuration &configuration, const QString &document)
{
    return isOnEntry(configuration) && document.contains(linesOf({}));
}
