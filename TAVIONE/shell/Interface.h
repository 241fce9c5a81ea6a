#pragma once

#include "Platform/values/Observation.h"

#include <QQmlEngine>

class QQuickView;

/// What all windows of the application share: one engine for their markup, and the side from which the
/// chosen language reads.
class Interface : public QQmlEngine {
public:
    static Interface &shared();
    Interface();

private:
    Observation language_;
};

/// The URL of a page, given the name of its QML type in TAVIONE or TAVIUIKit.
QUrl pageURL(const QString &type);

/// Fills a window with a page. `layers` lie over it when there is need, from the lowest up: "feedback", "notices",
/// "version".
void showPage(QQuickView &window, const QString &type, const QStringList &layers, const QVariantMap &properties = {});
