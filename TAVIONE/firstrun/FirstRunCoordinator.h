#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/values/Published.h"
#include "TAVIONE/shell/MacWindowManager.h"

/// Decides which window is due: the consent, the sign-in, the setup, or none. The launch, the tray icon, a second
/// start, links, an expired session and the end of each step ask it. The next window always opens before the last one
/// closes: without a tray the program would end in between.
class FirstRunCoordinator : public QObject {
public:
    static FirstRunCoordinator &shared();
    FirstRunCoordinator();

    /// Begins the launch flow. No window opens until `sessionKnown` has ended.
    void start(Task<> sessionKnown);

    /// Opens the wanted window, or instead the consent, the sign-in or the setup if one of them is due.
    void open(MacWindowManager::Kind wanted = MacWindowManager::Main);
    /// Toggles the panel, or instead opens the consent or the sign-in if one is due. The setup need not be done.
    void togglePanel(const QRect &icon);

    /// Whether the person has consented. Until then, nothing about them leaves the computer.
    const Published<bool> &hasConsent = hasConsent_;
    void giveConsent();
    /// Opens what is due without being asked: a sign-in only once a launch, and not after a sign-out by choice.
    void continueLaunchFlow();
    /// Shows the sign-in, or the consent if it is still missing, and closes the windows that need an account.
    void askForSignIn(bool startAtSignIn);
    /// Marks the setup as done, even if it was skipped, opens the window that is due and connects if needed.
    void finish();

private:
    void whenSessionIsKnown(std::function<void()> step);
    bool showDueWindow();
    void signInGatePassed();
    void signedOut(bool accountDeleted);
    void closedByPerson(MacWindowManager::Kind kind);
    Task<> askToReturnToSignIn();

    MacWindowManager &windows_ = MacWindowManager::shared();
    Published<bool> hasConsent_;
    std::optional<Task<>> sessionKnown_;
    bool hasOfferedSignIn_ = false;
    bool hasAskedToReturn_ = false;
    Observation account_;
    Observation signOut_;
    TaskOwner tasks_;
};
