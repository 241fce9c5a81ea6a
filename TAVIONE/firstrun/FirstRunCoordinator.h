#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/values/Published.h"
#include "TAVIONE/shell/MacWindowManager.h"

/// Posted when the person has been asked whether to return to the sign-in, whose window may have been the last.
struct AskedToReturn {};

/// Decides which window is due: the consent, the sign-in, the setup, or none. The launch, the tray icon, a second
/// start, links, the panel, an expired session, the sign-in window, the guest's prompt and the end of each step ask it.
/// The next window always opens before the last one closes: without a tray the program would end in between.
class FirstRunCoordinator : public QObject {
    Q_OBJECT
public:
    /// How a session comes about. All but the first two need the doors.
    enum class WayIn {
        signedIn,
        /// The device signs itself in, without the person's help.
        silent,
        signedOutByChoice,
        /// The last known person has, or may have, a sign-in method of their own.
        ownDoor,
        firstSignIn,
        /// Silent sign-ins are paused, since the keyring or the service has just refused one.
        paused,
    };

    static FirstRunCoordinator &shared();
    FirstRunCoordinator();

    /// Reads the keyring again while nobody is signed in, and publishes a session that it has come to show.
    static WayIn wayIn();
    static bool needsDoors();
    /// Whether the program shows neither a tray icon nor a window, nor is about to ask whether to return to the
    /// sign-in.
    bool isUnseen() const;
    /// Whether the person is signed in and set up, and no window of the first run is open or due.
    bool isFirstRunOver() const;
    /// Whether the launch has opened its window, or found that none is due.
    bool hasLaunchDecided() const { return hasLaunchDecided_; }

    /// Begins the launch flow. No window opens until `sessionKnown` has ended.
    void start(Task<> sessionKnown);
    void whenSessionIsKnown(std::function<void()> step);

    /// Opens the wanted window, or instead the consent, the sign-in or the setup if one of them is due. Calls `opened`
    /// only for the wanted one.
    void open(MacWindowManager::Kind wanted = MacWindowManager::Main, std::function<void()> opened = [] {});
    /// Closes a window that has done its work. Without a tray the program would end with its only window, so the main
    /// one takes its place.
    void closeFinished(MacWindowManager::Kind kind);
    /// Toggles the panel, or instead opens the consent or the sign-in if one is due. The setup need not be done.
    void togglePanel(const QRect &icon);
    /// Finds a session for a panel or main window that shows without one, or lets it give way to the setup or the
    /// doors.
    Task<> signInOrGiveWay();

    /// Whether the person has consented. Until then, nothing about them leaves the computer.
    const Published<bool> &hasConsent = hasConsent_;
    void giveConsent();
    /// Opens what is due without being asked: a sign-in only once a launch, and not after a sign-out by choice.
    void continueLaunchFlow();
    /// Shows the sign-in, or the consent if it is still missing, and closes the windows that need an account.
    void askForSignIn(bool startAtSignIn);
    /// Marks the setup as done, even if it was skipped. Opens the main window and connects if needed, or without a
    /// session opens the doors.
    void finish();

Q_SIGNALS:
    /// Emitted when the launch, or a request for a window, has been answered.
    void decided();

private:
    void showUnlessAnotherIsDue(std::function<void()> show);
    void signInGatePassed();
    void signedOut(bool accountDeleted);
    void closedByPerson(MacWindowManager::Kind kind);
    Task<> askToReturnToSignIn();

    MacWindowManager &windows_ = MacWindowManager::shared();
    Published<bool> hasConsent_;
    std::optional<Task<>> sessionKnown_;
    bool hasLaunchDecided_ = false;
    bool hasOfferedSignIn_ = false;
    bool hasAskedToReturn_ = false;
    bool isAskingToReturn_ = false;
    Task<> returnQuestion_;
    Observation account_;
    Observation signOut_;
    TaskOwner tasks_;
};
