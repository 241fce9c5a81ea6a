/*
 * Checks the support chat from the text of a message to the window that shows it. ChatLinks splits
 * text into plain and linked parts and decides which user name may be sent along. The shared view
 * model sends a question, adds one message for whatever comes back and keeps the conversation in
 * Defaults, where the tests read it apart from the model. Since the model outlives both windows
 * and accounts, several tests hold an answer back, change the window, the account or the session,
 * and then let the clock run.
 */
#include "Platform/defaults/Defaults.h"
#include "Platform/json/Json.h"
#include "Platform/process/Program.h"
#include "TAVICore/credentials/KeychainHelper.h"
#include "TAVIONE/chat/AIChatViewModel.h"
#include "TAVIONE/chat/ChatLinks.h"
#include "TAVIONE/tests/PageFixture.h"

namespace {

constexpr auto chatPath = "/api/ai-chat/chat";

AIChatViewModel &chat()
{
    return AIChatViewModel::shared();
}

void send(const QString &text)
{
    // Goes through the input text, as typing does, so trimming and emptying the field are part of
    // what is tested.
    chat().setInputText(text);
    chat().send();
}

QList<ChatMessage> stored()
{
    // With nothing stored the default decodes to an empty list, which is how a cleared
    // conversation appears.
    return decode<QList<ChatMessage>>(Defaults::standard().get<QByteArray>("aiChatMessages", "[]"));
}

class ChatTest : public PageFixture {
protected:
    bool answered()
    {
        // One second is the delay the tests here give the chat path, so this releases the held
        // answer.
        world.advance(1s);
        return waitUntil([] { return !chat().isLoading(); });
    }

    /// Links as <label|address>.
    static QString marked(const QString &text)
    {
        QString all;
        for (const auto &[label, url] : ChatLinks::segments(text))
            all += url.isEmpty() ? label : '<' + label + '|' + url + '>';
        return all;
    }
};

} // namespace

TEST_F(ChatTest, LinksAreFound)
{
    auto &settings = Program::shared().settings;
    settings["ServiceDomains"] = QJsonArray{"own.example"};
    settings["MessengerHosts"] = QJsonArray{"m.example"};
    settings["MessengerHandles"] = QJsonArray{"own_bot"};
    // Punctuation after an address stays outside it, as does a closing bracket that was opened
    // before it, while the brackets of f_(x) belong to it. httpd.Own.example begins with http but
    // has no scheme, so it is linked as a service domain and given https. A known handle leads to
    // the messenger host.
    const std::pair<const char *, const char *> cases[] = {
        {"See [the help](https://a.example/x) now", "See <the help|https://a.example/x> now"},
        {"(https://a.example/x).", "(<https://a.example/x|https://a.example/x>)."},
        {"https://a.example/f_(x), ok", "<https://a.example/f_(x)|https://a.example/f_(x)>, ok"},
        {"httpd.Own.example/faq!", "<httpd.Own.example/faq|https://httpd.Own.example/faq>!"},
        {"Ask @own_bot or m.example/own.",
         "Ask <@own_bot|https://m.example/own_bot> or <m.example/own|https://m.example/own>."}};
    for (const auto &[text, links] : cases)
        EXPECT_EQ(marked(text), links);
    // A known name must stand by itself: a letter of another alphabet beside it, a longer host or
    // a longer handle rules it out. The dot is a real dot, so ownXexample does not match.
    for (const auto *plain : {"[run](file:///bin/sh)", "me@own.example", "own.example.evil.com", "яown.example",
                              "own.exampleя", "ownXexample", "@own_bot2", "https://...", ""})
        EXPECT_EQ(marked(plain), plain);
}

TEST_F(ChatTest, ListsThatAreEmptyMatchNothing)
{
    // No domains, hosts or handles are set here. A pattern built from empty lists could match the
    // bare @, the path or the dot.
    EXPECT_EQ(marked("@ and /path . here"), "@ and /path . here");
}

TEST_F(ChatTest, OnlyARealNameIsPassedOn)
{
    // Angle brackets and braces are removed but the words in them stay, and runs of white space
    // become one space. The Hindi name contains a vowel sign that is not a letter and has to
    // survive. Long names are cut to 60 characters. Names that look generated, and mail addresses,
    // are not passed on.
    const std::pair<QString, QString> cases[] = {{" Ada\t<b> {Byron}\n", "Ada b Byron"},
                                                 {"Ann1", "Ann1"},
                                                 {"राम", "राम"},
                                                 {QString(70, 'a'), QString(60, 'a')},
                                                 {"An12", ""},
                                                 {"User_17", ""},
                                                 {"gift_ada", ""},
                                                 {"GUEST", ""},
                                                 {"a@b.example", ""},
                                                 {"", ""}};
    for (const auto &[name, passed] : cases)
        EXPECT_EQ(ChatLinks::userName(name).value_or(""), passed);
}

TEST(ChatRequestTest, ItSaysWhoAsksAndEveryReplyBecomesOneMessage)
{
    TestWorld world;
    const DevService service;
    TestServer assistant(service.authority.issue({"localhost"}));
    Program::shared().settings["APIOrigin"] = assistant.url("");
    Program::shared().settings["APIFallbackHosts"] = "";
    APIClient::shared().saveAuthToken("token");
    KeychainHelper::shared().saveUserInfo(1, {}, "Ada");
    // A language that is sent as en, as the request checked at the end shows.
    Defaults::standard().set("selectedLanguage", "pt");
    chat().loadHistory();

    const auto &events = ClientEventQueue::shared().waiting();
    const QString wrong = localized("something_went_wrong");
    // An answer after 59 seconds still counts, while silence ends as a timeout at 60. Success with
    // an empty response is treated as a server error, and a 401 whose body is not JSON as a bad
    // response.
    const std::tuple<TestAnswer, QString, QString> cases[] = {
        {{.body = R"({"success":true,"response":"Hi"})"}, "Hi", ""},
        {{.body = R"({"success":true,"response":"At last"})", .delay = 59s}, "At last", ""},
        {{.body = R"({"success":true,"response":""})"}, wrong, "server_error"},
        {{.status = 500, .body = R"({"success":false,"error":"busy"})"}, wrong, "server_error"},
        {{.status = 429}, localized("too_many_requests"), "rate_limited"},
        {{.status = 401, .body = "<html>"}, wrong, "bad_response"},
        {{.body = "{ }", .cutAfter = 1}, localized("no_internet"), "no_internet"},
        {{.silent = true}, wrong, "timeout"}};
    for (const auto &[answer, said, reason] : cases) {
        assistant.answer = [answer](const Request &) { return answer; };
        const auto before = chat().messages().size();
        const auto asked = assistant.requests.size();
        send("  hello\n");
        // The clock may move once the request has arrived; earlier, the delay would not yet have
        // begun.
        ASSERT_TRUE(waitUntil([&] { return assistant.requests.size() > asked; }));
        world.advance(answer.silent ? 60s : answer.delay);
        ASSERT_TRUE(waitUntil([] { return !chat().isLoading(); }));
        // The question and one message for its outcome, whether answer or error.
        EXPECT_EQ(stored().size(), before + 2);
        EXPECT_EQ(stored().last().text, said);
        EXPECT_EQ(events.last().reason.value_or(""), reason);
    }
    const auto request = assistant.requests.first();
    const auto body = decode<QJsonObject>(*request.body);
    EXPECT_EQ(request.headers.value("Authorization"), "Bearer token");
    EXPECT_EQ(body["message"].toString() + body["language"].toString() + body["userName"].toString(), "helloenAda");
    EXPECT_EQ(body["sessionId"].toString(), Defaults::standard().get<QString>("aiChatSessionId"));
    // The event before the last belongs to the sending, and counts the 5 characters of hello
    // without the spaces and line break around it.
    EXPECT_EQ(events[events.size() - 2].context["chars"], 5);
}

TEST(ChatRequestTest, AHostWithoutPinsIsNotToldWhoAsks)
{
    TestWorld world;
    const DevService service;
    TestServer assistant(service.authority.issue({"assistant.example"}));
    // The name leads to this computer and the certificate is made out to it, so the request does
    // arrive. What is tested is that the saved token does not go with it.
    world.network.names["assistant.example"] = {QHostAddress::LocalHost};
    Program::shared().settings["APIOrigin"] = assistant.url("", "assistant.example");
    APIClient::shared().saveAuthToken("token");
    send("hello");
    ASSERT_TRUE(waitUntil([] { return !chat().isLoading(); }));
    ASSERT_EQ(assistant.requests.size(), 1);
    EXPECT_EQ(assistant.requests.first().headers.value("Authorization"), QString());
}

TEST_F(ChatTest, TheHistoryIsPrunedWhenItIsLoaded)
{
    // Messages of 31 days go and those of 29 stay. Up to 100 are kept, but 120 are cut to the
    // latest 50. Age comes first: of 70 old and 40 recent ones the 40 remain, where counting all
    // 110 first would have called for a cut. When nothing is left, the welcome message takes its
    // place.
    const std::tuple<int, int, int> cases[] = {{0, 100, 100}, {0, 120, 50}, {70, 40, 40}, {5, 0, 1}};
    for (const auto &[old, recent, left] : cases) {
        QList<ChatMessage> messages;
        for (int i = 0; i < old + recent; ++i)
            messages << ChatMessage{QString::number(i), "text", true, world.clock.date().addDays(i < old ? -31 : -29)};
        Defaults::standard().set("aiChatMessages", encode(messages));
        chat().loadHistory();
        ASSERT_EQ(stored().size(), left);
        EXPECT_EQ(stored().last().id == messages.last().id, recent > 0);
    }
    EXPECT_EQ(stored().first().text, localized("ai_chat_welcome_text"));
}

TEST_F(ChatTest, AnAnswerForTheFormerAccountIsDropped)
{
    service.troubles = {{.path = chatPath, .delay = 1}};
    chat().loadHistory();
    const auto session = Defaults::standard().get<QString>("aiChatSessionId");
    send("Something private");
    waitUntilAsked(chatPath);
    switchAccount();
    // Long enough for the held answer to arrive after the switch. It must neither be stored nor
    // leave the chat loading.
    pass(2s);
    EXPECT_FALSE(chat().isLoading());
    EXPECT_TRUE(stored().isEmpty());
    chat().loadHistory();
    EXPECT_EQ(chat().messages().size(), 1);
    EXPECT_NE(Defaults::standard().get<QString>("aiChatSessionId"), session);

    // A session that merely ends leaves the conversation.
    send("Anybody there?");
    waitUntilAsked(chatPath, 2);
    APIClient::shared().clearAuthToken();
    ASSERT_TRUE(answered());
    // The answer is dropped here too, but the question is still stored as the last message.
    EXPECT_TRUE(stored().last().isUser);
}

TEST_F(ChatTest, AnAnswerOutlivesItsWindowAndItsLinkOpensByKeyboard)
{
    service.troubles = {{.path = chatPath, .delay = 1}};
    auto hands = open("MacSupportChatView");
    ASSERT_TRUE(waitUntil([&] { return hands.focus() == "message"; }));
    // Return in an empty field sends nothing.
    hands.press(Qt::Key_Return);
    EXPECT_FALSE(chat().isLoading());
    hands.type("<b>Help</b>");
    hands.press(Qt::Key_Return);
    waitUntilAsked(chatPath);
    EXPECT_TRUE(hands.waitFor("typing"));
    hands.type("More");
    // While an answer is awaited Return does not send, so More stays in the field as a draft that
    // the next window finds again.
    hands.press(Qt::Key_Return);
    EXPECT_EQ(stored().last().text, "<b>Help</b>");

    hands = open("MacSupportChatView");
    ASSERT_TRUE(waitUntil([&] { return hands.focus() == "message"; }));
    EXPECT_TRUE(hands.sees("typing"));
    ASSERT_TRUE(answered());
    // The welcome, the question and its one answer, which came while the second window was open.
    EXPECT_EQ(chat().messages().size(), 3);
    EXPECT_EQ(chat().inputText(), "More");
    EXPECT_EQ(events("ai_chat_opened").size(), 2);

    // Draws a frame so that the answer and its link are laid out before the keys look for them.
    // Were the focus back in the message field, Return would send the draft instead of opening the
    // page.
    window->grabWindow();
    hands.press(Qt::Key_Backtab);
    hands.press(Qt::Key_Tab);
    hands.press(Qt::Key_Return);
    EXPECT_EQ(world.desktop.takeVisited(), QStringList{service.origin() + "/dev/cabinet"});
}
