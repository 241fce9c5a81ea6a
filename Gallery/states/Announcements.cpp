/*
 * Shows the version gate, the lifecycle sheet, the notification history and the push reminder in
 * their different states. What they show is put in place through stored defaults or calls on
 * shared objects, without a service. A TestWorld comes first in each test, and those that use the
 * app's own windows call holdSession() before they set anything up.
 */
#include "Gallery/Look.h"
#include "Platform/defaults/Defaults.h"
#include "Platform/json/Json.h"
#include "TAVIONE/messages/MacBottomSheetHost.h"
#include "TAVIONE/notifications/NotificationManager.h"
#include "TAVIONE/notifications/VPNEventNotifier.h"

// Stores the configuration under its defaults key, so no request has to deliver it. The tests call
// this before they ask for a window or page.
static void serveGate(const QByteArray &config)
{
    Defaults::standard().set("version_gate_config_v1", config);
}

static void presentScreen(const QByteArray &screen)
{
    // The params fill placeholders in the texts: with days set to 3, the timer section's "{days}
    // days left" reads "3 days left".
    MacBottomSheetHost::shared().present(
        LifecyclePresentation{.id = "tour", .screen = decode<LifecycleScreen>(screen), .params = {{"days", "3"}}});
}

TEST(Announcements, Wall)
{
    const TestWorld world;
    holdSession();
    // A minimum of 999 is meant to lie above whatever version is running, so the hard policy
    // applies on every build.
    serveGate(R"({"policy": "hard", "minVersion": "999"})");
    look(MacWindowManager::shared().panel());
}

TEST(Announcements, Banner)
{
    const TestWorld world;
    holdSession();
    serveGate(R"({"policy": "soft", "minVersion": "999"})");
    look(MacWindowManager::shared().panel(), "Panel");
    look(Page("VersionGateOverlay", {}, {620, 200}), "Wide");
    speak("ar");
    look(Page("VersionGateOverlay", {}, {380, 200}), "RightToLeft");
}

TEST(Announcements, Prompt)
{
    const TestWorld world;
    holdSession();
    // Without a minVersion, the newer latestVersionDirect is all that is left to announce.
    serveGate(R"({"policy": "none", "latestVersionDirect": "999.1"})");
    look(MacWindowManager::shared().panel());
}

TEST(Announcements, Lifecycle)
{
    const TestWorld world;
    holdSession();
    // Ten sections of ten different types, with a boxed paragraph and a card that flips, so that
    // one picture covers them together.
    presentScreen(R"({"sections": [
        {"id": "0", "type": "hero"},
        {"id": "1", "type": "title", "text": "Welcome back"},
        {"id": "2", "type": "subtitle", "text": "Fast ⇄ Private"},
        {"id": "3", "type": "callout", "text": "New locations in twelve countries"},
        {"id": "4", "type": "paragraph", "text": "Pick one from the list, or let us choose.", "style": {"boxed": true}},
        {"id": "5", "type": "card", "text": "Your settings stay.", "style": {"flip": {"text": "Nothing to do."}}},
        {"id": "6", "type": "warn", "text": "The old locations close soon. Choose another one before they do."},
        {"id": "7", "type": "timer", "text": "{days} days left"},
        {"id": "8", "type": "button_primary", "buttonText": "Show me"},
        {"id": "9", "type": "button_secondary", "buttonText": "Not now"}]})");
    auto &windows = MacWindowManager::shared();
    look(windows.panel(), "Panel");
    look(windows.show(MacWindowManager::Main));
    speak("ar");
    look(windows.show(MacWindowManager::Main), "RightToLeft");
}

TEST(Announcements, History)
{
    const TestWorld world;
    Page page("NotificationHistoryView", {}, {460, 420});
    look(page, "Empty");
    VPNEventNotifier::notifyRestrictedNetwork();
    // Comes between the two notices on purpose: the first becomes read, the later ones stay
    // unread, and the list shows both kinds.
    NotificationManager::shared().markAllAsRead();
    VPNEventNotifier::notifyBackgroundReconnectFailed();
    // The phrase has 40 characters with its trailing space, so this makes 240, enough to test how
    // title and body cope with long text.
    const auto words = QString("Wartungsarbeiten an mehreren Standorten ").repeated(6);
    NotificationManager::shared().save({.title = words, .body = words});
    look(page);
}

TEST(Announcements, Reminder)
{
    const TestWorld world;
    Page page("PushReminderView", {}, {420, 420});
    // This sentence is not looked up by key, so it must be changed together with the page's
    // wording.
    Hands(page).waitFor("Enable push notifications — this ensures a better VPN connection.");
    look(page);
}
