/*
 * Reads the lists of the service's sites and messenger names from the program's settings and
 * normalises them for comparison. Only the domains have a fallback, taken from the brand's
 * website.
 */
#include "TAVICore/brand/ServiceSites.h"

#include "Platform/process/Program.h"
#include "TAVICore/brand/BrandConfig.h"

static QStringList setting(const char *key)
{
    QStringList entries;
    for (const auto &entry : Program::shared().settings.value(QLatin1StringView(key)).toVariant().toStringList())
        entries << entry.trimmed().toLower();
    // Removed after trimming, so a list of nothing but blanks counts as empty and domains() falls
    // back to the website's.
    entries.removeAll(QString());
    return entries;
}

QString ServiceSites::websiteDomain()
{
    const auto host = BrandConfig::current().websiteURL.host();
    return host.startsWith("www.") ? host.sliced(4) : host;
}

QStringList ServiceSites::domains()
{
    const auto domains = setting("ServiceDomains");
    return domains.isEmpty() ? QStringList{websiteDomain()} : domains;
}

QStringList ServiceSites::messengerHosts()
{
    return setting("MessengerHosts");
}

QStringList ServiceSites::messengerHandles()
{
    return setting("MessengerHandles");
}

QStringList ServiceSites::problemReportHosts()
{
    return setting("ProblemReportHosts");
}

QString ServiceSites::language(const QString &wanted)
{
    // The match is exact: "de" stays, but "de-AT" gives "en".
    return QStringList{"ru", "hy", "de", "fr", "es", "it"}.contains(wanted) ? wanted : "en";
}
