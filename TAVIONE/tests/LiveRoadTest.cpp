// The everyday road with real clicks and keys: real windows, VPN service and extension, in real time.

#include "DevService/testing/LiveWorld.h"
#include "Platform/defaults/Defaults.h"
#include "Platform/texts/Texts.h"
#include "TAVICore/account/SilentSignIn.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"
#include "TAVIONE/launch/Launch.h"
#include "TAVIONE/shell/MacWindowManager.h"
#include "TAVIUIKit/testing/Hands.h"

#include <gtest/gtest.h>

TEST(LiveRoad, PressedConnectedMovedDisconnectedQuit)
{
    LiveWorld world;
    // The late entry would make each probe take seconds.
    world.service.catalogue.entries.entries.resize(2);
    SharedAuthKeychain::setAppPrefix("com.tavione.vpn");
    await(signInSilently());
    for (const auto *step : {"hasGivenDataConsent", "hasShownAppleSignInGate", "hasCompletedMacInitSetup"})
        Defaults::standard().set(step, true);
    auto &windows = MacWindowManager::shared();
    const Launch launch;
    bool hasEnded = false;
    QObject::connect(&launch, &Launch::ended, [&] { hasEnded = true; });
    const auto tunnelsAre = [&](const QStringList &nodes) {
        return waitUntil([&] { return world.service.tunnels() == nodes; });
    };

    ASSERT_TRUE(waitUntil([&] { return windows.window(MacWindowManager::Main); }));
    Hands hands(*windows.window(MacWindowManager::Main));
    hands.click(localized("tap_to_connect"));
    ASSERT_TRUE(waitUntil([&] { return windows.window(MacWindowManager::Gate); }));
    Hands(*windows.window(MacWindowManager::Gate)).click(localized("vpn_gate_agree"));
    ASSERT_TRUE(tunnelsAre({"nl-ams.localhost"}));
    ASSERT_TRUE(hands.waitFor(localized("tap_to_disconnect")));

    hands.turnTo(*windows.window(MacWindowManager::Main));
    hands.click("locationRow");
    const auto frankfurt = world.service.catalogue.location("de-fra").displayName();
    Hands(*windows.window(MacWindowManager::ServerPicker)).click(frankfurt);
    ASSERT_TRUE(tunnelsAre({"de-fra.localhost"}));

    windows.togglePanel({});
    hands.turnTo(windows.panel());
    ASSERT_TRUE(hands.waitFor(localized("tap_to_disconnect")));
    EXPECT_TRUE(hands.sees(frankfurt));
    EXPECT_TRUE(hands.waitFor(localized("location_by_ip", "Frankfurt, DE")));
    hands.tabTo("statusCard");
    hands.press(Qt::Key_Space);
    ASSERT_TRUE(tunnelsAre({}));
    ASSERT_TRUE(hands.waitFor(localized("status_vpn_disconnected")));

    hands.click(localized("quit_button"));
    EXPECT_TRUE(waitUntil([&] { return hasEnded; }));
}
