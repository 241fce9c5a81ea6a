/*
 * Pictures the language picker over the settings window, and as a page of its own in Arabic, with
 * the language set before that page is built.
 */
#include "Gallery/Look.h"
#include "Platform/texts/Texts.h"

TEST(Language, PickerOverTheSettings)
{
    const TestWorld world;
    auto &window = MacWindowManager::shared().show(MacWindowManager::Settings);
    Hands(window).click(localized("language_title"));
    look(window);
}

TEST(Language, RightToLeft)
{
    const TestWorld world;
    speak("ar");
    look(Page("LanguageSelectorView"));
}
