// What a brand's settings change about the ways in, with nothing asked of the service before they are made.

#include "DevService/DevService.h"
#include "Platform/process/Program.h"
#include "Platform/testing/RecordedLog.h"
#include "Platform/testing/TestWorld.h"
#include "Platform/texts/Texts.h"
#include "TAVIONE/account/QRCodeScannerModel.h"
#include "TAVIONE/settings/MacSettingsModel.h"
#include "TAVIONE/shell/MacWindowManager.h"
#include "TAVIONE/signin/AuthAdapter.h"
#include "TAVIUIKit/account/AccountMergeModel.h"
#include "TAVIUIKit/signin/TaviEmailCodeModel.h"
#include "TAVIUIKit/testing/Hands.h"

#include <gtest/gtest.h>

// Runs the same checks with both switches on and then off, so a page that ignored its switch fails
// in one of the two passes.
TEST(BrandDoors, SwitchesHideTheAssistantAndTheCode)
{
    for (const bool isOn : {true, false}) {
        const TestWorld world;
        Program::shared().settings["AIChat"] = isOn;
        Program::shared().settings["QR"] = isOn;
        // The count is compared with a bool, which stands for 1 or 0, so a chat tab listed twice
        // would fail as well.
        EXPECT_EQ(std::ranges::count(MacSettingsModel::tabs(), "chat", &SettingsPage::value), isOn);
        const Hands hands(MacWindowManager::shared().show(MacWindowManager::Auth));
        // The title has to be there first: on a page still being drawn the code entry would be
        // absent whatever the switch says.
        ASSERT_TRUE(hands.waitFor(localized("auth_signin_title")));
        EXPECT_EQ(hands.sees(localized("merge_enter_code")), isOn);
    }
}

TEST(BrandDoors, APartnerWhoCannotBeAskedIsLogged)
{
    // Recording begins before the adapter is first asked for, since the one line expected comes
    // from that call.
    const RecordedLog log;
    const TestWorld world;
    Program::shared().settings["AuthMode"] = "partnerToken";
    AuthAdapter::shared();
    EXPECT_EQ(log.lines().filter("requestLoginToken").size(), 1);
}

TEST(BrandDoors, ARefusedPinIsToldAtSignInLinkAndMerge)
{
    TestWorld world;
    const DevService service;
    Program::shared().settings["APIKeyPins"] = QJsonArray{"the key of another server"};
    Program::shared().settings["APIFallbackHosts"] = "";
    TaviEmailCodeModel email;
    email.setProperty("email", "robin@example.org");
    email.requestCode();
    QRCodeScannerModel code;
    code.codeText = "CODE";
    code.submitCode();
    AccountMergeModel links;
    settle();
    links.emailMergeInput = "robin@example.org";
    links.passwordMergeInput = "secret";
    links.submitEmailMerge();

    // Reads the three messages afresh at each call, so the wait and the final comparison both see
    // the current state.
    const auto lines = [&] { return QStringList{email.property("error").toString(), code.outcome(), links.linkError}; };
    waitUntil([&] {
        // The test clock moves 10 ms per look, so work timed by it goes on during the wait.
        world.advance(0.01s);
        return !lines().contains("");
    });
    EXPECT_EQ(lines(), QStringList(3, localized("auth_error_untrusted")));
}
