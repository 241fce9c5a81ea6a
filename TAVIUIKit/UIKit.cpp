#include "TAVIUIKit/UIKit.h"

#include "TAVIUIKit/theme/Theme.h"

#include <QQmlEngine>

void installUIKit(QQmlEngine &engine)
{
    static const bool registered = [] {
        qmlRegisterUncreatableType<Theme>("TAVIUIKit", 1, 0, "Theme", "attached only");
        return true;
    }();
    Q_UNUSED(registered)
    engine.addImportPath("qrc:/qml");
}
