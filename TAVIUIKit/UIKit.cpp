#include "TAVIUIKit/UIKit.h"

#include "Platform/texts/Texts.h"
#include "Platform/texts/Typeface.h"
#include "TAVIUIKit/surfaces/ShadowPicture.h"
#include "TAVIUIKit/text/SymbolPicture.h"

void installUIKit(QQmlEngine &engine)
{
#ifdef UNCOMPILED_MARKUP
    // What Qt keeps of it on disk is still used after a base type has changed, and aliases then miss their property.
    qputenv("QML_DISABLE_DISK_CACHE", "1");
#endif
    useInterfaceTypeface();

    engine.addImportPath("qrc:/qml");
    Texts::offerTo(engine);
    engine.addImageProvider("symbol", new SymbolPicture);
    engine.addImageProvider("shadow", new ShadowPicture);
}
