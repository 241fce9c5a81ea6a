/*
 * Derives the cache key of a site's icon from its source, with a prefix that keeps catalogue sites
 * and typed domains apart.
 */
#include "TAVIONE/bypass/SiteIconSource.h"

QString SiteIconSource::key() const
{
    static const QRegularExpression name(R"(\A(?!\.)[\p{L}\p{M}\p{N}.-]+(?<!\.)\z)");
    if (siteId)
        return iconUrl.isEmpty() ? QString() : "site-" + *siteId + '-' + QString::number(fnv1a64(iconUrl));
    // Example.org gives own-example.org, while localhost, having no dot, gives an empty key.
    return domain.contains('.') && domain.contains(name) ? "own-" + domain.toLower() : QString();
}

quint64 fnv1a64(const QString &text)
{
    quint64 hash = 0xcbf29ce484222325;
    for (const char byte : text.toUtf8())
        hash = (hash ^ quint8(byte)) * 0x100000001b3;
    return hash;
}
