#include "TAVIUIKit/UIKit.h"

#include "Platform/texts/Texts.h"
#include "TAVIUIKit/surfaces/ShadowPicture.h"
#include "TAVIUIKit/text/SymbolPicture.h"

#include <QFont>
#include <QGuiApplication>

void installUIKit(QQmlEngine &engine)
{
    QFont font("Inter");
    font.setPixelSize(13);
    font.setHintingPreference(QFont::PreferNoHinting);
    QGuiApplication::setFont(font);

    engine.addImportPath("qrc:/qml");
    Texts::offerTo(engine);
    engine.addImageProvider("symbol", new SymbolPicture);
    engine.addImageProvider("shadow", new ShadowPicture);
}
