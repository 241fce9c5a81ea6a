/*
 * Shows the pages that are filled with a person's own content: bypassed sites, configurations,
 * support chat and upsell cards. The helpers fill the shared managers that the pages read, so the
 * same content serves the single tests and the right-to-left one. Failure states come from the
 * service's list of troubles, which a test sets just before the step that should meet them; set
 * earlier, they would also hit the requests that prepare the content.
 */
#include "Gallery/SignedIn.h"
#include "Platform/texts/Texts.h"
#include "TAVICore/configurations/SubscriptionStore.h"
#include "TAVIONE/bypass/BypassSettingsManager.h"
#include "TAVIONE/chat/AIChatViewModel.h"
#include "TAVIONE/connection/VPNManager.h"

namespace {

class Content : public SignedIn {
protected:
    static void addSites()
    {
        auto &bypass = BypassSettingsManager::shared();
        // Starts from a new account's settings, before the sites below are added to them.
        bypass.startNewAccount();
        // A short name, a Cyrillic one and one too long for a narrow row.
        for (const auto *domain :
             {"news.example", "пример.рф", "a-very-long-name.of-a-department.of-some-university.example"})
            bypass.addDomain(domain);
        bypass.toggleDomain("news.example");
        // The space makes this no valid domain. The rejection does not come at once, so the wait
        // below holds sync() back until it is there.
        bypass.addDomain("not a.domain");
        waitUntil([&] { return !bypass.rejectedDomains().isEmpty(); });
        await(bypass.sync());
    }

    static void addConfigurations()
    {
        auto &store = SubscriptionStore::shared();
        // The empty name yields the address without a path and passes true as the third argument;
        // the long German name passes false.
        for (const QString name : {"", "Abonnement der Familie meiner Schwiegereltern"}) {
            // A copy of the stored subscription, so the configuration strings reach the store only
            // through updateSubscription().
            auto source = store.addSubscription("https://a.example/" + name, name, name.isEmpty(), false);
            source.configStrings = {"tt://user:password@node.example"};
            store.updateSubscription(source);
        }
        store.addThirdPartyConfig("tt://user:password@node.example");
    }

    static void chat(const QString &text)
    {
        auto &chat = AIChatViewModel::shared();
        // A message goes out only after the previous answer has come, so successive calls keep
        // question and answer in order.
        waitUntil([&] { return !chat.isLoading(); });
        chat.setInputText(text);
        chat.send();
    }
};

} // namespace

TEST_F(Content, Bypass)
{
    addSites();
    Page page("BypassSettingsView", {}, {640, 860});
    Hands hands(page);
    hands.waitFor("A shop");
    look(page);
    // Set after the first picture, so the changes below are made while a connection is up.
    VPNManager::shared().setStatus(VPNStatus::connected);
    hands.click("A shop");
    // addSites() has already added this domain, so this enters a duplicate.
    hands.type("newDomain", "news.example");
    hands.click(localized("a11y_add_domain"));
    look(page, "changed");
}

TEST_F(Content, BypassWithoutTheService)
{
    service.troubles = {{.silent = true}};
    look(Page("BypassSettingsView"), "loading");
    // The service is still silent, so what the next page shows comes from this local start and not
    // from an answer.
    BypassSettingsManager::shared().startNewAccount();
    look(Page("BypassSettingsView"), "zones");
    BypassSettingsManager::shared().update({.enabled = false});
    look(Page("BypassSettingsView"), "off");
}

TEST_F(Content, BypassThatCannotBeEdited)
{
    service.troubles = {{.status = 500}};
    Page page("BypassSettingsView");
    Hands(page).waitFor(localized("retry"));
    look(page, "unreadable");
    // The next picture uses a new Page, which is built without a token from the start.
    APIClient::shared().clearAuthToken();
    look(Page("BypassSettingsView"), "signedOut");
}

TEST_F(Content, Configurations)
{
    Page page("MacProfilesView", {}, {640, 640});
    Hands hands(page);
    hands.waitFor(localized("configs_fallback_title"));
    look(page, "none");
    addConfigurations();
    hands.click(localized("configs_measure"));
    hands.type("pasted", "https://elsewhere.example");
    hands.press(Qt::Key_Return);
    hands.waitFor(localized("configs_invalid_format"));
    look(page);
}

TEST_F(Content, FallbackWithSupport)
{
    Page page("ConfigsFallbackView", {{"showsContactSupport", true}}, {620, 520});
    look(page);
    Hands(page).click(localized("configs_fallback_contact_support"));
    look(page, "sheet");
}

TEST_F(Content, Chat)
{
    Page page("MacSupportChatView", {}, {640, 560});
    Hands hands(page);
    chat("Why is it slow?");
    chat("It is slow in the evenings only, when everybody is at home, and <b>only</b> with https://video.example.");
    // The second answer must be in before the service falls silent, or that message would be left
    // open instead of "Hello?".
    waitUntil([] { return !AIChatViewModel::shared().isLoading(); });
    service.troubles = {{.silent = true}};
    chat("Hello?");
    hands.type("message", "One more thing");
    look(page);
}

TEST_F(Content, Cards)
{
    Page page("VPNUpsellCarousel", {}, {420, 140});
    Hands hands(page);
    hands.waitFor("A card of the stand-in");
    look(page);
    // The sheet opened from a card needs more height than the strip of cards.
    page.resize(420, 560);
    hands.tabTo("cards");
    hands.press(Qt::Key_Right);
    hands.press(Qt::Key_Return);
    look(page, "sheet");
}

TEST_F(Content, RightToLeft)
{
    // Set before any content or page is made, so nothing has to be worded anew.
    speak("ar");
    addSites();
    addConfigurations();
    chat("لماذا الاتصال بطيء؟");
    // The type name also serves as the step name, which keeps the three pictures apart.
    for (const auto *type : {"BypassSettingsView", "MacProfilesView", "MacSupportChatView"})
        look(Page(type, {}, {420, 860}), type);
}
