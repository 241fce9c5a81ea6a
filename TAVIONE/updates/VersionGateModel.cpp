#include "TAVIONE/updates/VersionGateModel.h"

#include "Platform/texts/Texts.h"
#include "Platform/values/Messages.h"
#include "TAVICore/language/LocalizationManager.h"
#include "TAVIONE/messages/NoticeGroup.h"
#include "TAVIONE/updates/Updater.h"
#include "TAVIONE/updates/VersionGate.h"

VersionGateModel::VersionGateModel()
{
    connect(&VersionGate::shared(), &VersionGate::changed, this, &VersionGateModel::follow, Qt::QueuedConnection);
    language_ = observe<LanguageDidChange>([this] { follow(); });
    updater_ = Updater::shared().isTelling.observe([this](bool) { follow(); }, Published<bool>::SkipFirst);
}

bool VersionGateModel::showsWall() const
{
    const auto &gate = VersionGate::shared();
    return gate.decision().kind == VersionGate::Decision::hard && !isWallPassed_ && !Updater::shared().isTelling;
}

bool VersionGateModel::showsBanner() const
{
    const auto &gate = VersionGate::shared();
    return gate.decision().kind == VersionGate::Decision::soft && bannerClosedOn_ != gate.visit()
        && isAllowed(NoticeGroup::update);
}

QString VersionGateModel::message() const
{
    return VersionGate::shared().decision().message;
}

void VersionGateModel::setOnScreen(bool isOnScreen)
{
    if (isOnScreen)
        VersionGate::shared().claimPromptHost(this);
    else
        VersionGate::shared().releasePromptHost(this);
}

void VersionGateModel::update()
{
    Updater::shared().openStore();
}

void VersionGateModel::passWall()
{
    isWallPassed_ = true;
    follow();
}

void VersionGateModel::closeBanner()
{
    bannerClosedOn_ = VersionGate::shared().visit();
    follow();
}

void VersionGateModel::follow()
{
    auto &gate = VersionGate::shared();
    const auto prompt = Updater::shared().isTelling ? std::nullopt : gate.promptFor(this);
    prompt_.clear();
    if (prompt && !(prompt->frozen && frozenPromptPassedOn_ == gate.visit()) && passesNoticeGate(NoticeGroup::update)) {
        prompt_.setValue(promptMessage(prompt->version, prompt->frozen));
        gate.promptShown();
    }
    Q_EMIT changed();
}

SystemMessage VersionGateModel::promptMessage(const QString &version, bool isFrozen)
{
    SystemMessage message{.title = localized("update_available_title"),
                          .message = localized("update_prompt_body", version),
                          .primaryLabel = localized("update_button"),
                          .primaryAction = [] { VersionGate::shared().promptUpdate(); },
                          .secondaryLabel = localized("update_later"),
                          .secondaryAction = [] { VersionGate::shared().promptLater(); },
                          .showsClose = false,
                          .keyboardShortcuts = true};
    if (isFrozen) {
        // It is as much of a wall as the wall: the update may not be there yet for this desktop.
        message.message = localized("update_prompt_frozen_body", version);
        message.secondaryLabel = localized("update_continue_anyway");
        message.secondaryAction = [this] {
            frozenPromptPassedOn_ = VersionGate::shared().visit();
            follow();
        };
    }
    return message;
}
