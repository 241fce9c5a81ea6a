#include "TAVIONE/shell/Interface.h"

#include "Platform/texts/Texts.h"
#include "Platform/world/World.h"
#include "TAVIONE/messages/MacBottomSheetHost.h"
#include "TAVIONE/popover/MenuBarPopoverModel.h"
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
