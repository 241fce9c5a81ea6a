#include "Platform/defaults/Defaults.h"
#include "TAVICore/brand/AppGroup.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/tunnel/ConfigLink.h"
#include "TAVICore/tunnel/ServiceChannel.h"
#include "TAVICore/tunnel/TrustZuriruConfig.h"

static constexpr auto entryDNSKey = "zuriruEntryDNS.v1";

std::optional<qint64> TrustZuriruConfig::entryNumber(const QString &uri)
{
    const auto link = ConfigLink::parse(uri);
    const auto text = link ? link->value("entry").value_or("") : "";
    bool isNumber = false;
    const auto number = text.toLongLong(&isNumber);
    return isNumber && text == text.trimmed() ? std::optional(number) : std::nullopt;
}

QString TrustZuriruConfig::strippingEntryCredentials(const QString &uri)
{
    return entryNumber(uri) ? ConfigLink::withCredentials(uri, {}, {}) : uri;
}

QString TrustZuriruConfig::addingEntryCredentials(const QString &uri, const QString &username, const QString &password)
{
    if (!entryNumber(uri) || !ConfigLink::parse(uri)->user.isEmpty() || username.isEmpty() || password.isEmpty())
        return uri;
    return ConfigLink::withCredentials(uri, username, password);
}

QString TrustZuriruConfig::addingStoredEntryCredentials(const QString &uri)
{
    if (!entryNumber(uri))
        return uri;
    if (const auto block = VPNEntries::shared().current(); block && block->credentials)
        return addingEntryCredentials(uri, block->credentials->username, block->credentials->password);
    // The service channel may have handed over to a link before any block was fetched.
    const auto cached = cachedPersonalConfig();
    return cached && strippingEntryCredentials(*cached) == uri ? *cached : uri;
}

std::optional<TrustZuriruConfig::EntryDNS> TrustZuriruConfig::storedEntryDNS()
{
    const auto stored = AppGroup::defaults().get(entryDNSKey, QVariantMap());
    const EntryDNS servers{stored["dns"].toStringList(), stored["fallback"].toStringList()};
    return servers.dns.isEmpty() ? std::nullopt : std::optional(servers);
}

void TrustZuriruConfig::forgetEntryDNS()
{
    AppGroup::defaults().remove(entryDNSKey);
}

bool TrustZuriruConfig::storeEntryDNS(const QString &uri)
{
    const auto link = ConfigLink::parse(uri);
    if (!link || link->value("entry"))
        return false;
    const auto before = storedEntryDNS();
    const auto listOf = [&](const char *name) { return parseDNSList(link->value(name).value_or("")); };
    if (const auto dns = listOf("dns"); dns.isEmpty())
        AppGroup::defaults().remove(entryDNSKey);
    else
        AppGroup::defaults().set(entryDNSKey, QVariantMap{{"dns", dns}, {"fallback", listOf("dns_fallback")}});
    return storedEntryDNS() != before;
}
