/*
 * Runs the check for updates that a person asks for, one at a time. The check refreshes
 * VersionGate and then opens the website or tells the outcome on a card. All of it is tied to the
 * window that had the focus: when its visibility changes, takeBack() ends the check and withdraws
 * the card.
 */
#include "TAVIONE/updates/Updater.h"

#include "Platform/desktop/Desktop.h"
#include "Platform/process/Program.h"
#include "Platform/texts/Texts.h"
#include "Platform/world/World.h"
#include "TAVICore/brand/BrandConfig.h"
#include "TAVIONE/updates/VersionGate.h"
#include "TAVIUIKit/messages/MacFeedbackCenter.h"

#include <QGuiApplication>
#include <QWindow>

static constexpr auto cardKey = "update_check";

Updater &Updater::shared()
{
    return World::shared<Updater>();
}

void Updater::checkForUpdates()
{
    if (!canCheck_)
        return;
    // Has to come before the next two lines, as it calls takeBack(), which ends running tasks and
    // sets canCheck_ to true.
    listen();
    canCheck_ = false;
    tasks_.start(check());
}

void Updater::openStore()
{
    listen();
    openWebsite();
}

/// The person asks from the window that has the keyboard.
void Updater::listen()
{
    takeBack();
    // Otherwise the window that asked earlier could still take back the new check.
    disconnect(asker_);
    if (const auto *window = QGuiApplication::focusWindow())
        asker_ = connect(window, &QWindow::visibleChanged, this, &Updater::takeBack);
}

void Updater::takeBack()
{
    tasks_.endAll();
    // A check that was ended doesn't reach its own last line, so checking is allowed again here.
    canCheck_ = true;
    MacFeedbackCenter::shared().withdraw(cardKey);
    isTelling_ = false;
}

Task<> Updater::check()
{
    auto &gate = VersionGate::shared();
    if (!co_await gate.refresh()) {
        tell(SystemMessage::Kind::Error, localized("update_check_failed_title"), localized("update_check_failed_body"));
    } else if (!gate.knowsNewerVersion()) {
        tell(SystemMessage::Kind::Success, localized("update_newest_title"),
             localized("update_newest_body", Program::shared().version));
    } else {
        openWebsite();
    }
    canCheck_ = true;
}

void Updater::openWebsite()
{
    const auto address = BrandConfig::current().websiteURL.toString();
    // Even if opening succeeds, the address is told when no browser is known.
    if (auto &desktop = Desktop::shared(); !desktop.open(address) || !desktop.knowsBrowser()) {
        tell(SystemMessage::Kind::Info, localized("update_available_title"), localized("update_website_body", address));
    }
}

void Updater::tell(SystemMessage::Kind kind, const QString &title, const QString &message)
{
    isTelling_ = true;
    MacFeedbackCenter::shared().show({.kind = kind,
                                      .title = title,
                                      .message = message,
                                      .primaryLabel = localized("ok"),
                                      .showsClose = true,
                                      .keyboardShortcuts = true},
                                     cardKey, [this] { isTelling_ = false; });
}
