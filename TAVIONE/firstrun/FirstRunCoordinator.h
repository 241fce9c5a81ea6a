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

    /// At the launch. No window opens until `sessionKnown` has ended.
    void start(Task<> sessionKnown);

    /// The person wants to see this window, and gets the one that is due in its place.
    void open(MacWindowManager::Kind wanted = MacWindowManager::Main);
    /// The same for the panel, which doesn't wait for the setup.
    void togglePanel(const QRect &icon);

    /// Nothing about the person leaves the computer before it.
    const Published<bool> &hasConsent = hasConsent_;
    void giveConsent();
    /// Opens what is due without being asked: a sign-in only once a launch, and not after a sign-out by choice.
    void continueLaunchFlow();
    /// In place of the windows that need an account.
    void askForSignIn(bool startAtSignIn);
    /// The setup is done, or skipped.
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
