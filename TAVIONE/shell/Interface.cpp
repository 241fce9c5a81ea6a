/*
 * Sets up the QML engine that the windows share and keeps the layout direction in step with the
 * language. The two free functions find a page's file and load it into a window by way of
 * WindowRoot.qml.
 */
#include "TAVIONE/shell/Interface.h"

#include "Platform/texts/Texts.h"
#include "Platform/world/World.h"
#include "TAVIUIKit/UIKit.h"

#include <QGuiApplication>
#include <QQuickView>

namespace {

void layOutFor(const QString &language)
{
    QGuiApplication::setLayoutDirection(directionOf(language));
}

} // namespace

Interface &Interface::shared()
{
    return World::shared<Interface>();
}

Interface::Interface()
{
    installUIKit(*this);
    const auto &language = Texts::shared().language;
    layOutFor(language);
    language_ = language.observe(layOutFor);
}

QUrl pageURL(const QString &type)
{
    // QFile wants the path as ":/qml/…", a URL the same with "qrc" in front. TAVIONE is tried
    // first, so its page wins over one of the same name in TAVIUIKit.
    const auto fileIn = [&type](const char *module) { return QString(":/qml/%1/%2.qml").arg(module, type); };
    return {"qrc" + fileIn(QFile::exists(fileIn("TAVIONE")) ? "TAVIONE" : "TAVIUIKit")};
}

void showPage(QQuickView &window, const QString &type, const QStringList &layers, const QVariantMap &properties)
{
    window.setResizeMode(QQuickView::SizeRootObjectToView);
    // Must come before setSource(), which creates the root object that takes these values.
    window.setInitialProperties({{"page", pageURL(type)}, {"layers", layers}, {"properties", properties}});
    window.setSource(QUrl("qrc:/qml/TAVIONE/WindowRoot.qml"));
}
