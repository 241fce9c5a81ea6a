/*
 * Makes, shows and closes the application's windows. show() looks a window up by kind and builds a
 * missing one from entryFor(); close() takes it out of the map, so the next show() starts with a
 * fresh page. The tray panel is kept apart and only hidden. Because panel and main window show the
 * same page, the opening of one closes the other's rival: the panel closes the main window, and
 * the main window closes the settings. Other parts learn of all this through signals and posted
 * messages.
 */
#include "TAVIONE/shell/MacWindowManager.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/texts/Texts.h"
#include "Platform/world/World.h"
#include "TAVICore/events/Telemetry.h"
#include "TAVIONE/shell/AppMessages.h"
#include "TAVIONE/shell/Interface.h"

#include <QGuiApplication>

namespace {

struct Entry {
    QString page;
    WindowForm form;
    /// From the lowest up.
    QStringList layers{"feedback"};
};

// The titles are translated at each call, which is why the language observer can call this again
// to rename open windows.
Entry entryFor(MacWindowManager::Kind kind)
{
    switch (kind) {
    case MacWindowManager::Consent:
        return {"MacConsentView", {.title = localized("consent_title"), .size = {500, 500}}};
    case MacWindowManager::Onboarding:
        return {"MacOnboardingView", {.title = localized("welcome_guide"), .size = {560, 480}}};
    case MacWindowManager::InitSetup:
        return {"MacInitSetupView", {.title = localized("init_first_setup"), .size = {420, 400}}};
    case MacWindowManager::Main:
        return {"MenuBarPopoverView",
                {.title = localized("app_name"),
                 .size = {420, 720},
                 .minimumSize = {380, 560},
                 .minimizable = true,
                 .resizable = true,
                 .frameName = "TAVIMainWindow"},
                {"notices", "feedback", "version"}};
    case MacWindowManager::Auth:
        return {"MacRootView",
                {.title = localized("app_name"),
                 .size = {460, 640},
                 .minimumSize = {420, 560},
                 .minimizable = true,
                 .resizable = true},
                {"notices", "feedback", "version"}};
    case MacWindowManager::Gate:
        return {
            "VPNPermissionGateSheet",
            {.title = localized("vpn_gate_title"), .size = {420, 560}, .minimumSize = {420, 420}, .resizable = true}};
    case MacWindowManager::ServerPicker:
        return {"VPNLocationView",
                {.title = localized("vpn_location_title"),
                 .size = {440, 640},
                 .minimumSize = {400, 480},
                 .closesByEscape = true,
                 .minimizable = true,
                 .resizable = true},
                {"notices", "feedback", "version"}};
    case MacWindowManager::GuestLinkPrompt:
        return {"GuestLinkPromptView", {.title = localized("app_name"), .size = {460, 640}}};
    case MacWindowManager::Settings:
        return {"MacSettingsView",
                {.title = localized("settings"), .size = {860, 640}, .minimumSize = {620, 520}, .resizable = true},
                {"notices", "feedback", "version"}};
    }
    // Each kind returns above. A new one needs its own case, since reaching this line is undefined
    // behaviour.
    Q_UNREACHABLE();
}

} // namespace

MacWindowManager &MacWindowManager::shared()
{
    return World::shared<MacWindowManager>();
}

MacWindowManager::MacWindowManager()
{
    connect(qApp, &QGuiApplication::focusWindowChanged, this, &MacWindowManager::focusMoved);
    // Titles are set when a window is made, so open windows need the new ones set by hand.
    language_ = Texts::shared().language.observe([this](const QString &) {
        for (const auto &[kind, window] : windows_)
            window->setTitle(entryFor(kind).form.title);
    });
}

// The properties count only when the window is made; one that is open already is just brought
// forward and keeps its page as it is.
DesktopWindow &MacWindowManager::show(Kind kind, const QVariantMap &properties)
{
    // This adds an empty entry for a new kind. The reference stays valid while other entries come
    // and go, as std::map promises, so close(Settings) below does not disturb it.
    auto &window = windows_[kind];
    if (!window) {
        const auto entry = entryFor(kind);
        window = std::make_unique<DesktopWindow>(Interface::shared(), entry.form);
        showPage(*window, entry.page, entry.layers, properties);
        connect(window.get(), &DesktopWindow::closed, this, [this, kind] {
            // The signal comes first, while window(kind) still finds the window; close() then
            // removes it and emits windowClosed().
            Q_EMIT closedByPerson(kind);
            close(kind);
        });
        if (kind == Main)
            Telemetry::screen("vpn");
        // The sign-in waits for it, and must not hide it.
        if (kind == Gate) {
            window->setFlag(Qt::Dialog);
            // The local variable hides the method of the same name, hence `this->`. Without a
            // sign-in window the parent is null, and the gate stands alone.
            window->setTransientParent(this->window(Auth));
        }
    }
    window->present();
    // This is not done when the window gets the focus, which may follow the mouse.
    if (kind == Main)
        close(Settings);
    return *window;
}

// Only looks: unlike show(), it neither makes a window nor brings one forward.
DesktopWindow *MacWindowManager::window(Kind kind) const
{
    const auto found = windows_.find(kind);
    return found == windows_.end() ? nullptr : found->second.get();
}

bool MacWindowManager::isConnectionWatched() const
{
    // Being visible is not enough: a window that lies open behind another program is not active
    // and does not count.
    const auto isWatched = [](const QWindow *window) { return window && window->isVisible() && window->isActive(); };
    return isWatched(panel_.get()) || isWatched(window(Main));
}

void MacWindowManager::close(Kind kind)
{
    // The entry leaves the map before anything else happens. A receiver of windowClosed()
    // therefore finds no window of this kind and may show a new one, and a second close() ends at
    // the check below without a signal.
    const auto entry = windows_.extract(kind);
    if (entry.empty())
        return;
    // It may be one of its own buttons that closes it.
    auto *window = entry.mapped().release();
    window->hide();
    window->deleteLater();
    if (kind == Settings)
        post(SettingsWindowClosed{});
    Q_EMIT windowClosed(kind);
}

void MacWindowManager::showAuthWindow(bool startAtSignIn)
{
    // A window that is open ignores the properties given to show(), so it is told by message. A
    // new one gets the choice as a property of its page.
    if (window(Auth) && startAtSignIn)
        post(ShowSignInDoors{});
    show(Auth, {{"startAtSignIn", startAtSignIn}});
}

void MacWindowManager::openSettings(const QString &tab)
{
    // Stored before show(), because a new settings page reads it while it is being made. Settings
    // that are open already have done that, and hear of the tab through the message after it.
    Defaults::standard().set("pendingSettingsTab", tab);
    show(Settings);
    post(OpenSettingsTab{tab});
}

// Made at the first call and then reused, so callers that must not create it, such as
// closePanel(), test panel_ instead.
PanelWindow &MacWindowManager::panel()
{
    if (!panel_) {
        panel_ = std::make_unique<PanelWindow>(Interface::shared(), QSize(320, 480));
        panel_->setTitle(localized("vpn_title"));
        connect(panel_.get(), &QWindow::visibleChanged, this, [this](bool isVisible) {
            // If it closed later, Plasma might give the focus to another program, and the panel would close too.
            if (isVisible)
                closeMainWindowForPopover();
            Q_EMIT isVisible ? panelOpened() : panelClosed();
        });
        // The page is the one of the main window; `inPanel` tells it where it stands.
        showPage(*panel_, "MenuBarPopoverView", {"notices", "feedback", "version"}, {{"inPanel", true}});
    }
    return *panel_;
}

void MacWindowManager::closePanel()
{
    if (panel_)
        panel_->hide();
}

void MacWindowManager::togglePanel(const QRect &icon)
{
    // The same call opens and closes, so the screen is reported only if the panel is visible
    // afterwards. It has the main window's name because both show the same page.
    panel().toggle(icon);
    if (panel().isVisible())
        Telemetry::screen("vpn");
}

void MacWindowManager::focusMoved(const QWindow *focused)
{
    // `focused` is null when no window of the application has the focus, and window(Settings) is
    // null when the settings are closed. Without the first test the two would match and announce
    // settings that are not there.
    if (focused && focused == window(Settings))
        post(SettingsWindowOpened{});
}
