#include "TAVIONE/updates/Updater.h"

#include "Platform/process/Program.h"
#include "Platform/texts/Texts.h"
#include "Platform/world/World.h"
#include "TAVICore/brand/BrandConfig.h"
#include "TAVIONE/updates/VersionGate.h"
#include "TAVIUIKit/messages/MacFeedbackCenter.h"

static constexpr auto cardKey = "update_check";

Updater &Updater::shared()
{
    return World::shared<Updater>();
}

void Updater::checkForUpdates()
{
    if (!canCheck_)
        return;
    canCheck_ = false;
    MacFeedbackCenter::shared().withdraw(cardKey);
    isTelling_ = false;
    tasks_.start(check());
}

Task<> Updater::check()
{
    auto &gate = VersionGate::shared();
    if (!co_await gate.refresh()) {
        tell(SystemMessage::Kind::Error, localized("update_check_failed_title"), localized("update_check_failed_body"));
    } else if (!gate.knowsNewerVersion()) {
        tell(SystemMessage::Kind::Success, localized("update_newest_title"),
             localized("update_newest_body", Program::shared().version));
    } else if (!VersionGate::openStore()) {
        tell(SystemMessage::Kind::Info, localized("update_available_title"),
             localized("update_website_body", BrandConfig::current().websiteURL.toString()));
    }
    canCheck_ = true;
}

void Updater::tell(SystemMessage::Kind kind, const QString &title, const QString &message)
{
    isTelling_ = true;
    MacFeedbackCenter::shared().show(
        {.kind = kind, .title = title, .message = message, .primaryLabel = localized("ok"), .showsClose = true},
        cardKey, [this] { isTelling_ = false; });
}
