#include "Platform/files/Files.h"
#include "Platform/texts/Texts.h"
#include "TAVICore/language/LocalizationManager.h"
#include "TAVIONE/settings/MacSettingsModel.h"
#include "TAVIONE/shell/AppMessages.h"
#include "TAVIONE/shell/MacWindowManager.h"
#include "TAVIONE/tests/ConnectionTest.h"
#include "TAVIUIKit/testing/Hands.h"

using LanguageChange = ConnectionTest;

TEST_F(LanguageChange, ReachesEveryTextOfTheOpenWindows)
{
    auto english = Texts::read(Files::read(":/texts/en.properties").value()).values();
    for (const auto &same : Texts::read(Files::read(":/texts/ru.properties").value()))
        english.removeAll(same);
    // Names, a card of the service, and what the assistant has already said.
    for (const auto *text : {"TAVIONE", "Google", "Telegram", "Your account on the web"})
        english.removeAll(text);
    english.removeAll(localized("ai_chat_welcome_text"));

    using enum MacWindowManager::Kind;
    world.desktop.reducesMotion = true;
    vpn();
    auto &windows = MacWindowManager::shared();
    const auto main = Hands(windows.show(Main));
    const auto picker = Hands(windows.show(ServerPicker));
    const auto guide = Hands(windows.show(Onboarding));
    const auto settings = Hands(windows.show(Settings));
    const auto visitTabs = [&] {
        QStringList texts;
        for (const auto &tab : MacSettingsModel::tabs()) {
            post(OpenSettingsTab{tab.value});
            pass(0.5s);
            texts << settings.texts();
        }
        return texts;
    };
    visitTabs();

    LocalizationManager::shared().setLanguage("ru");
    drain();
    const auto texts = main.texts() + picker.texts() + guide.texts() + visitTabs();
    EXPECT_TRUE(texts.contains(localized("language_title")));
    for (const auto &text : texts)
        EXPECT_FALSE(english.contains(text)) << qPrintable(text);
}
