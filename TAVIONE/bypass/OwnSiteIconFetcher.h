#pragma once

#include "Platform/tasks/Task.h"

/// Gets the icon of a domain that the person typed from that site itself, which is trusted with nothing.
struct OwnSiteIconFetcher {
    static constexpr int side = 128;

    /// A square PNG of our own making, never the site's bytes; empty after any failure.
    static Task<QByteArray> fetchIcon(QString host);
    /// The icons that a page declares and that may be fetched, the large ones first.
    static QList<QUrl> iconLinks(const QString &html, const QUrl &base);
    static QByteArray normalizedPNG(const QByteArray &image);
};
