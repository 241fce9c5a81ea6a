#include "TAVIONE/shell/Interface.h"

#include "Platform/texts/Texts.h"
#include "Platform/world/World.h"
#include "TAVIUIKit/UIKit.h"

#include <QGuiApplication>
#include <QQuickView>

namespace {

void layOutFor(const QString &language)
{
    QGuiApplication::setLayoutDirection(QLocale(language).textDirection());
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

void showPage(QQuickView &window, const QString &type, const QStringList &layers, const QVariantMap &properties)
{
    const auto fileIn = [&type](const char *module) { return QString(":/qml/%1/%2.qml").arg(module, type); };
    const QUrl page("qrc" + fileIn(QFile::exists(fileIn("TAVIUIKit")) ? "TAVIUIKit" : "TAVIONE"));
    window.setResizeMode(QQuickView::SizeRootObjectToView);
    window.setInitialProperties({{"page", page}, {"layers", layers}, {"properties", properties}});
    window.setSource(QUrl("qrc:/qml/TAVIONE/WindowRoot.qml"));
}
