#include "TAVIUIKit/UIKit.h"

#include "Platform/desktop/Desktop.h"
#include "Platform/texts/Texts.h"
#include "TAVIUIKit/display/QrImage.h"
#include "TAVIUIKit/display/RemoteImage.h"
#include "TAVIUIKit/messages/MacFeedbackCenter.h"
#include "TAVIUIKit/surfaces/MeteorShowerView.h"
#include "TAVIUIKit/surfaces/ShadowPicture.h"
#include "TAVIUIKit/text/SymbolPicture.h"
#include "TAVIUIKit/theme/Motion.h"
#include "TAVIUIKit/theme/Theme.h"

#include <QFont>
#include <QGuiApplication>

namespace {

class Links : public QObject {
    Q_OBJECT
public:
    Q_INVOKABLE void open(const QString &link) const { Desktop::shared().open(link); }
};

} // namespace

void installUIKit(QQmlEngine &engine)
{
    static const bool registered = [] {
        qmlRegisterUncreatableType<Theme>("TAVIUIKit", 1, 0, "Theme", "attached only");
        qmlRegisterUncreatableType<Motion>("TAVIUIKit", 1, 0, "Motion", "attached only");
        qmlRegisterType<QrImage>("TAVIUIKit", 1, 0, "QrImage");
        qmlRegisterType<RemoteImage>("TAVIUIKit", 1, 0, "RemoteImage");
        qmlRegisterType<MeteorShowerView>("TAVIUIKit", 1, 0, "MeteorShowerView");
        qmlRegisterTypesAndRevisions<SystemMessage>("TAVIUIKit", 1);
        qmlRegisterSingletonType<Links>("TAVIUIKit", 1, 0, "Links", [](auto...) { return new Links; });
        offerToMarkup<MacFeedbackCenter>("TAVIUIKit", "MacFeedbackCenter");
        QFont font("Inter");
        font.setPixelSize(13);
        font.setHintingPreference(QFont::PreferNoHinting);
        QGuiApplication::setFont(font);
        return true;
    }();
    Q_UNUSED(registered)
    engine.addImportPath("qrc:/qml");
    Texts::offerTo(engine);
    engine.addImageProvider("symbol", new SymbolPicture);
    engine.addImageProvider("shadow", new ShadowPicture);
}

#include "UIKit.moc"
