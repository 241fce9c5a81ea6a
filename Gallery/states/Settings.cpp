/*
 * Draws the settings window and its views for the gallery: each tab and sheet in three sizes and
 * languages, then the repair, the diagnosis, the legal texts and two single views. The fixture
 * reaches the one shared window through MacWindowManager, and Hands works it by keys and clicks. A
 * test brings about a state by posting Maintenance events, by giving the service troubles or by
 * filling a model, and then passes the window or page to look().
 */
#include "Gallery/SignedIn.h"
#include "Platform/process/Program.h"
#include "Platform/testing/TestNotifications.h"
#include "Platform/texts/Texts.h"
#include "TAVIONE/diagnosis/ConnectionDiagnostics.h"
#include "TAVIONE/settings/GeneralSettingsModel.h"
#include "TAVIONE/settings/MacSettingsModel.h"
#include "TAVIONE/settings/Maintenance.h"
#include "TAVIUIKit/signin/RestrictedRegionModel.h"

#include <QTest>

namespace {

class Settings : public SignedIn {
protected:
    static DesktopWindow &window() { return MacWindowManager::shared().show(MacWindowManager::Settings); }
    static void drawTabs(const QString &form)
    {
        for (const auto &tab : MacSettingsModel::tabs()) {
            MacWindowManager::shared().openSettings(tab.value);
            settle();
            look(window(), form + "-" + tab.value);
        }
    }
    static void drawSheets(const QString &form)
    {
        MacWindowManager::shared().openSettings("general");
        Hands hands(window());
        for (const auto &sheet : GeneralSettingsModel::sheets() + GeneralSettingsModel::tools()) {
            hands.tabTo(sheet.text);
            hands.press(Qt::Key_Return);
            look(window(), form + "-sheet-" + sheet.value);
            hands.press(Qt::Key_Escape);
            // The next tabTo() has to wait until the closing sheet is gone, or its keys could
            // still land in that sheet.
            waitUntil([&] { return !hands.sees("sheet"); });
        }
    }
    void passUntilDiagnosed()
    {
        // Two clocks have to move: each try gives the event loop 10 real milliseconds and the
        // world 0.25 simulated seconds, so four tries make one second of the diagnosis. Call it
        // after run(), since it ends at the first try that finds nothing running.
        waitUntil([&] {
            QTest::qWait(10);
            world.advance(0.25s);
            return !ConnectionDiagnostics::shared().state->isRunning;
        });
    }
};

} // namespace

TEST_F(Settings, EachTabAndSheet)
{
    // The sizes are read before the loop first resizes the shared window, so "usual" keeps the
    // size that the window opened with.
    const std::tuple<QString, QString, QSize> forms[] = {
        {"usual", "en", window().size()}, {"smallest", "ar", window().minimumSize()}, {"large", "de", {1200, 780}}};
    for (const auto &[form, language, size] : forms) {
        speak(language);
        window().resize(size);
        drawTabs(form);
        drawSheets(form);
    }
}

TEST(GeneralSettings, Whole)
{
    const TestWorld world;
    Program::shared().settings = {{"SupportURL", "https://help.example"}, {"TelegramURL", "https://channel.example"}};
    TestNotifications::shared().status = NotificationPermission::notDetermined;
    Page page("GeneralSettingsTab", {}, {660, 1360});
    // Set by hand, so that the page shows a repair under way without one having been started.
    Maintenance::shared().isRepairing = true;
    post(Maintenance::SourcesUpdated{2, 1});
    look(page);
}

TEST_F(Settings, Repair)
{
    Hands hands(window());
    hands.click(localized("settings_repair_connection"));
    look(window(), "question");
    hands.press(Qt::Key_Escape);
    // Escape has left the question without a yes, so the outcome is posted as an event instead of
    // coming from a repair.
    post(Maintenance::RepairEnded{true});
    look(window(), "done");
    hands.press(Qt::Key_Escape);
    post(Maintenance::RepairEnded{false});
    look(window(), "failed");
}

TEST_F(Settings, Diagnosis)
{
    Page page("ConnectionDiagnosticsView", {}, {680, 1280});
    auto &diagnosis = ConnectionDiagnostics::shared();
    service.troubles = {{.status = 503}};
    diagnosis.setUserReason("slow");
    diagnosis.run();
    passUntilDiagnosed();
    look(page, "unsent");

    page.resize(680, 560);
    // Without an answer the second run can't finish, which leaves time to draw it. Clearing the
    // troubles afterwards lets it end.
    service.troubles = {{.silent = true}};
    diagnosis.run();
    look(page, "running");
    service.troubles.clear();
    passUntilDiagnosed();
    look(page, "sent");
}

TEST_F(Settings, Legal)
{
    Hands hands(window());
    hands.click(localized("legal_section"));
    // The closing Escape leads back to the list, where the next visit has to find its row.
    const auto visit = [&](const char *row, const QString &awaited, const QString &step) {
        hands.click(localized(row));
        hands.waitFor(awaited);
        look(window(), step);
        hands.press(Qt::Key_Escape);
    };
    visit("legal_privacy_policy", "document", "document");
    visit("legal_open_source_licenses", "licences", "licences");
    // The trouble concerns only this path and must be set before the row is clicked. The silent
    // one that follows is still in force during the last visit.
    service.troubles = {{.path = "/legal", .status = 404}};
    visit("legal_terms_of_service", localized("retry"), "failed");
    service.troubles = {{.path = "/legal", .silent = true}};
    visit("legal_license_agreement", localized("loading"), "loading");
    visit("onboarding_consent_title", localized("onboarding_consent_legal"), "consent");
}

TEST_F(Settings, ContactSupport)
{
    look(Page("ContactSupportView",
              {{"telegramURL", "https://channel.example"}, {"websiteHelpURL", "https://help.example"}}, {440, 540}));
}

TEST_F(Settings, RestrictedRegion)
{
    // The pages get a bare pointer to this model, so it has to outlive them. Each Page below is a
    // temporary that ends with its statement; the second is built anew and finds the further state
    // already set.
    RestrictedRegionModel progress;
    const auto given = QVariant::fromValue(&progress);
    look(Page("RestrictedRegionView", {{"viewModel", given}}, {420, 480}), "begun");
    progress.setState(
        {0.6, "init_loading_profiles", {localized("init_step_vpn_connected")}, {RestrictedRegionReason::repairButton}});
    look(Page("RestrictedRegionView", {{"viewModel", given}, {"cancellable", true}}, {420, 720}), "further");
}
