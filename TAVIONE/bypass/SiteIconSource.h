#pragma once

#include <QtQml/qqmlregistration.h>

/// Whose icon is meant: a site's of the catalogue, or that of a domain which the person typed. Without a domain,
/// nobody's.
struct SiteIconSource {
    Q_GADGET
    QML_VALUE_TYPE(siteIconSource)

public:
    QString domain;
    /// Both only for a site of the catalogue.
    std::optional<QString> siteId;
    QString iconUrl;

    /// What its icon is kept under; empty where there can be none.
    QString key() const;

    bool operator==(const SiteIconSource &) const = default;
};

/// A hash that stays the same from run to run.
quint64 fnv1a64(const QString &text);
