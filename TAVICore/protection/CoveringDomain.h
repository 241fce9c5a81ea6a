#pragma once

/// The domain itself, or the nearest one above it, that is among these: "example.com" covers "ads.example.com".
inline std::optional<QString> coveringDomain(QString domain, const QSet<QString> &domains)
{
    while (!domains.contains(domain)) {
        const auto dot = domain.indexOf('.');
        if (dot < 0 || domains.isEmpty())
            return std::nullopt;
        domain.remove(0, dot + 1);
    }
    return domain;
}
