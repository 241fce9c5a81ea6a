/*
 * Goes through the windows of a first start: consent, onboarding tour, permission gate and initial
 * setup. The tests keep one window open and picture it again after each step, so later states
 * depend on the earlier clicks. The permission and service failures come from the TestWorld's VPN
 * and the DevService, and the blocked setup moves the test clock itself to get past its waits.
 */
#include "DevService/DevService.h"
#include "Gallery/Look.h"
#include "Platform/defaults/Defaults.h"
#include "Platform/process/Program.h"
#include "Platform/testing/TestVPN.h"
#include "Platform/texts/Texts.h"
#include "TAVIONE/permission/MacPermissionGateHost.h"

static DesktopWindow &show(MacWindowManager::Kind kind)
{
    return MacWindowManager::shared().show(kind);
}

TEST(FirstRun, Consent)
{
    const TestWorld world;
    auto &window = show(MacWindowManager::Consent);
    look(window);
    Hands(window).click(localized("consent_decline"));
    look(window, "declined");
}

TEST(FirstRun, Notice)
{
    const TestWorld world;
    look(Page("ConsentNoticeView", {{"source", "settings"}}, {480, 560}));
}

TEST(FirstRun, Tour)
{
    const TestWorld world;
    auto &window = show(MacWindowManager::Onboarding);
    // Page 0 is pictured before any click, so seven pictures named 0 to 6 take six clicks on next.
    for (int page = 0; page < 7; ++page) {
        if (page > 0)
            Hands(window).click(localized("next"));
        look(window, QString::number(page));
    }
}

TEST(FirstRun, Gate)
{
    const TestWorld world;
    // With no permission on record, agreeing leads to the question, which answer(false) then
    // refuses.
    world.vpn.permission.reset();
    auto &window = show(MacWindowManager::Gate);
    look(window);
    Hands(window).click(localized("vpn_gate_agree"));
    look(window, "asking");
    world.vpn.answer(false);
    look(window, "refused");
    // Added after the refusal, so the first round still reaches the question and only the second
    // click on agree meets the missing service.
    for (const auto *call : {"loadAll", "activate"})
        world.vpn.failingCalls[call] = VPNError(VPNError::serviceUnavailable, "no such service");
    Hands(window).click(localized("vpn_gate_agree"));
    look(window, "noService");
}

TEST(FirstRun, SetupDone)
{
    const TestWorld world;
    const DevService service;
    // Marks the sign-in prompt as already shown, so that it does not stand in the way of the
    // setup.
    Defaults::standard().set("hasShownAppleSignInGate", true);
    auto &window = show(MacWindowManager::InitSetup);
    ASSERT_TRUE(Hands(window).waitFor(localized("mac_init_done")));
    look(window);
}

TEST(FirstRun, SetupBlocked)
{
    TestWorld world;
    DevService service;
    Defaults::standard().set("hasShownAppleSignInGate", true);
    service.troubles = {{.silent = true}};
    Program::shared().settings["ServiceAccount"] = "channel:secret";
    Program::shared().settings["ServiceAccountMarkers"] = QJsonArray{"channel"};
    // The endpoint is a localhost name, so the attempt stays on this machine.
    Program::shared().settings["ServiceEndpoints"] =
        QJsonArray{QJsonObject{{"domain", "nl-ams.localhost"}, {"port", 1}}};
    // Called only to create the shared host before the setup window opens.
    MacPermissionGateHost::shared();
    auto &window = show(MacWindowManager::InitSetup);
    const Hands hands(window);
    // Moves the test clock by half a second at each check, so long timeouts pass without real
    // waiting: ten seconds of setup take twenty checks.
    const auto passUntil = [&](const QString &text) {
        return waitUntil([&] {
            world.advance(0.5s);
            return hands.sees(text);
        });
    };
    look(window, "checking");
    ASSERT_TRUE(passUntil(localized("cancel")));
    look(window, "channel");
    ASSERT_TRUE(passUntil(localized("retry")));
    look(window, "failed");
}
