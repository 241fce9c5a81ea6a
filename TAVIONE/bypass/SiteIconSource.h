#pragma once

#include <QtQml/qqmlregistration.h>

/// Names the site whose icon is wanted: one of the catalogue, or a domain that the person typed. A source without a
/// domain names no site.
struct SiteIconSource {
    Q_GADGET
    QML_VALUE_TYPE(siteIconSource)

public:
    QString domain;
    /// `siteId` and `iconUrl` are set only for a site of the catalogue.
    std::optional<QString> siteId;
    QString iconUrl;

    /// The key that the icon is kept under; empty if the source can have no icon.
    QString key() const;

    bool operator==(const SiteIconSource &) const = default;
};

/// A hash that stays the same from run to run.
quint64 fnv1a64(const QString &text);
