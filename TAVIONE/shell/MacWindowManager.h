#pragma once

#include "Platform/desktop/DesktopWindow.h"
#include "Platform/desktop/PanelWindow.h"
#include "Platform/values/Observation.h"

/// The application's windows: one of each kind, made when it is asked for and forgotten when it closes.
/// The panel of the tray icon stays, hidden, from its first use on.
class MacWindowManager : public QObject {
    Q_OBJECT
public:
    enum Kind { Consent, Onboarding, InitSetup, Main, Auth, Gate, ServerPicker, GuestLinkPrompt, Settings };
    Q_ENUM(Kind)

    static MacWindowManager &shared();
    MacWindowManager();

    void showConsentWindow() { show(Consent); }
    void showOnboardingWindow() { show(Onboarding); }
    void showInitSetupWindow() { show(InitSetup); }
    void showMainWindow() { show(Main); }
    void showAuthWindow(bool startAtSignIn);
    void showGateWindow() { show(Gate); }
    void showServerPickerWindow() { show(ServerPicker); }
    void showGuestLinkPromptWindow() { show(GuestLinkPrompt); }
    void showSettingsWindow() { show(Settings); }
    /// Shows the settings on the given tab, whether they are open already or not.
    void openSettings(const QString &tab);

    /// Brings the window of this kind to the front. If there is none, makes it first, with `properties` for its page.
    DesktopWindow &show(Kind kind, const QVariantMap &properties = {});
    void close(Kind kind);
    DesktopWindow *window(Kind kind) const;
    /// Whether any window other than the panel is open.
    bool hasWindow() const { return !windows_.empty(); }
    /// Whether the person works with the panel or the main window, and so sees what becomes of the connection.
    bool isConnectionWatched() const;

    /// Opens or closes the panel, where the tray icon stands if that is known.
    void togglePanel(const QRect &icon);
    /// Panel and main window show the same, so that only one of them is open.
    void closeMainWindowForPopover() { close(Main); }
    PanelWindow &panel();
    bool isPanelOpen() const { return panel_ && panel_->isVisible(); }
    void closePanel();

Q_SIGNALS:
    void windowClosed(MacWindowManager::Kind kind);
    /// Emitted before windowClosed() when the person closed the window by its own control.
    void closedByPerson(MacWindowManager::Kind kind);
    void panelOpened();
    void panelClosed();

private:
    void focusMoved(const QWindow *window);

    std::map<Kind, std::unique_ptr<DesktopWindow>> windows_;
    std::unique_ptr<PanelWindow> panel_;
    Observation language_;
};
