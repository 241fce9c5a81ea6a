// The first run with the real keychain, VPN service and extension, in real time.

#include "DevService/testing/LiveWorld.h"
#include "Platform/texts/Texts.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/launch/Launch.h"
#include "TAVIONE/shell/MacWindowManager.h"
#include "TAVIUIKit/testing/Hands.h"

#include <gtest/gtest.h>

#include <iostream>

TEST(LiveFirstRun, ThreeClicksLeadToATunnel)
{
    LiveWorld world;
    // The late entry would make each probe take seconds.
    world.service.catalogue.entries.entries.resize(2);
    auto &windows = MacWindowManager::shared();
    const auto began = Clock::shared().uptime();
    const Launch launch;

    for (const auto &[kind, button] :
         {std::pair(MacWindowManager::Consent, "consent_agree"), std::pair(MacWindowManager::Auth, "auth_guest_title"),
          std::pair(MacWindowManager::Gate, "vpn_gate_agree")}) {
        ASSERT_TRUE(waitUntil([&] { return windows.window(kind); })) << button;
        Hands(*windows.window(kind)).click(localized(button));
    }
    ASSERT_TRUE(waitUntil([&] { return !world.service.tunnels().isEmpty(); }));
    std::cout << "From the start to the first tunnel: " << (Clock::shared().uptime() - began).count() << " s\n";
    EXPECT_TRUE(waitUntil([] { return VPNManager::shared().displayStatus() == VPNStatus::connected; }));
    EXPECT_TRUE(windows.window(MacWindowManager::Main));
}
