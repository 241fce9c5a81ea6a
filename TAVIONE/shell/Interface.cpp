#include "TAVIONE/shell/Interface.h"

#include "Platform/texts/Texts.h"
#include "Platform/world/World.h"
#include "TAVIONE/language/LanguageSelectorModel.h"
#include "TAVIONE/messages/MacBottomSheetHost.h"
#include "TAVIONE/popover/MenuBarPopoverModel.h"
#include "TAVIONE/protection/ProtectionGlyph.h"
#include "TAVIONE/protection/ProtectionKindStyle.h"
#include "TAVIONE/protection/ProtectionPalette.h"
#include "TAVIONE/protection/ProtectionRoute.h"
#include "TAVIUIKit/UIKit.h"

#include <QGuiApplication>

namespace {

void layOutFor(const QString &language)
{
    QGuiApplication::setLayoutDirection(QLocale(language).textDirection());
}

void registerModels()
{
    qmlRegisterType<MenuBarPopoverModel>("TAVIONE", 1, 0, "MenuBarPopoverModel");
    qmlRegisterType<LanguageSelectorModel>("TAVIONE", 1, 0, "LanguageSelectorModel");
    qmlRegisterType<ProtectionGlyph>("TAVIONE", 1, 0, "ProtectionGlyph");
    qmlRegisterUncreatableType<ProtectionPalette>("TAVIONE", 1, 0, "ProtectionPalette", "attached only");
    qmlRegisterUncreatableMetaObject(ProtectionRoute::staticMetaObject, "TAVIONE", 1, 0, "ProtectionRoute",
                                     "names only");
    qmlRegisterTypesAndRevisions<ProtectionKindStyle>("TAVIONE", 1);
    offerToMarkup<MacBottomSheetHost>("TAVIONE", "MacBottomSheetHost");
}

} // namespace

Interface &Interface::shared()
{
    return World::shared<Interface>();
}

Interface::Interface()
{
    static const bool registered = (registerModels(), true);
    Q_UNUSED(registered)
    installUIKit(*this);
    const auto &language = Texts::shared().language;
    layOutFor(language);
    language_ = language.observe(layOutFor);
}
