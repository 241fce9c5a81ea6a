#include "TAVIUIKit/UIKit.h"

#include "TAVIUIKit/surfaces/ShadowPicture.h"
#include "Platform/texts/Texts.h"
#include "TAVIUIKit/text/SymbolPicture.h"
#include "TAVIUIKit/theme/Theme.h"

#include <QFont>
#include <QGuiApplication>
#include <QQmlEngine>

void installUIKit(QQmlEngine &engine)
{
    static const bool registered = [] {
        qmlRegisterUncreatableType<Theme>("TAVIUIKit", 1, 0, "Theme", "attached only");
        QFont font("Inter");
        font.setPixelSize(13);
        QGuiApplication::setFont(font);
        return true;
    }();
    Q_UNUSED(registered)
    engine.addImportPath("qrc:/qml");
    Texts::offerTo(engine);
    engine.addImageProvider("symbol", new SymbolPicture);
    engine.addImageProvider("shadow", new ShadowPicture);
}
