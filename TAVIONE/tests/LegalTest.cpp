/*
 * Checks the legal pages from the service's markup up to the keyboard. The first tests feed small
 * HTML strings to plainHTML and compare the result, or count what Qt's own document makes of it.
 * The later ones load documents through LegalDocuments, once with a clock that is moved by hand
 * and once through the whole menu against a local server whose answer changes between steps. The
 * last compares the bundled licence texts with each other and with the machine's licence
 * directory.
 */
#include "DevService/DevService.h"
#include "Platform/process/Program.h"
#include "Platform/testing/TestWorld.h"
#include "Platform/texts/Texts.h"
#include "Platform/trust/Trust.h"
#include "Platform/trust/TrustRoots.h"
#include "TAVICore/language/LocalizationManager.h"
#include "TAVIONE/legal/AcknowledgementsModel.h"
#include "TAVIONE/legal/LegalDocuments.h"
#include "TAVIONE/legal/PlainHTML.h"
#include "TAVIONE/shell/Interface.h"
#include "TAVIUIKit/testing/Hands.h"

#include <gtest/gtest.h>

#include <QQuickView>
#include <QTextDocument>
#include <QTextTable>

TEST(LegalTest, NothingThatLoadsOrRunsIsKeptOfTheServicesHTML)
{
    // Output is compared exactly, so tags come out in lower case and open ones may stay open.
    // Closing an outer list closes what is still open inside it, as </ol> does with <b> and <li>,
    // while a stray </i> vanishes. In "<<x>img" the first bracket is escaped, so dropping <x>
    // cannot join the rest into a new tag.
    const std::pair<QString, QString> cases[] = {
        {"<H1 style='background:url(/etc/passwd)'>A &amp; B</H1>", "<h1>A &amp; B</h1>"},
        {"a<img src=https://t.example/p.png>b<link rel=stylesheet href=file:///x>", "ab"},
        {"<style>@import 'x';</style><script>go('<p>')</script><!-- <p> -->text<style>open", "text"},
        {"<table background=x><td colspan='2' background=\"x\">1",
         R"(<table width="100%" cellspacing="0"><tr><td colspan="2">1)"},
        {"<a href='https://a.example/?x=1&amp;y' style=s>a</a>", R"(<a href="https://a.example/?x=1&amp;y">a</a>)"},
        {R"(<a href="mailto:a@b.example">a</a>)", R"(<a href="mailto:a@b.example">a</a>)"},
        {R"(<a href='https://a.example/"style="x'>a)", R"(<a href="https://a.example/">a)"},
        {R"(<a href="file:///etc/passwd">a</a><a href="/relative">b</a>)", "<a>a</a><a>b</a>"},
        {"<<x>img src=x> 1 < 2 < img src=x>", "&lt;img src=x> 1 &lt; 2 &lt; img src=x>"},
        {"<section><ul><li><em>x</em></li></ul></section>", "<div><ul><li><em>x</em></li></ul></div>"},
        {"<ul><li>a<ol><li>b<li><b>c</ol></i><li>d<br/>",
         "<ul><li>a<ol><li>b</li><li><b>c</b></li></ol></li><li>d<br>"},
    };
    for (const auto &[html, plain] : cases)
        EXPECT_EQ(plainHTML(html), plain);
}

TEST(LegalTest, WhatIsNestedTooDeepToBeLaidOutKeepsOnlyItsText)
{
    // Thirty tables inside each other keep three table tags, yet each '#' must survive: depth
    // costs the markup, not the words.
    const auto tables = plainHTML(QString("<table><tr><td>#").repeated(30));
    EXPECT_EQ(tables.count("<table"), 3);
    EXPECT_EQ(tables.count('#'), 30);
    EXPECT_EQ(plainHTML(QString("<div>").repeated(1000)).count("<div"), 64);
    // Each <tr> ends the row before it together with its open cell and paragraph, so a hundred
    // rows do not add up to depth and no <p> is lost.
    EXPECT_EQ(plainHTML("<table>" + QString("<tr><td><p>#").repeated(100)).count("<p>"), 100);
}

TEST(LegalTest, TablesWithTooManyCellsGoOnAsText)
{
    // One such cell claims 99 × 99 = 9801 grid places, already above the limit of 5000.
    const QString spanning = "<tr><td colspan=99 rowspan=99>#";
    // Spans are not the only way to a huge grid: 500 cells in the first row and then 500 rows of
    // one cell make 501 × 500 = 250500 places from 1000 cells.
    for (const QString &html :
         QStringList{"<table>" + spanning.repeated(100), spanning.repeated(100),
                     ("<table>" + spanning + "</table>").repeated(100),
                     "<table><tr>" + QString("<td>#").repeated(500) + QString("<tr><td>#").repeated(500),
                     "<table><tr>" + QString("<td>#").repeated(100) + QString("<tbody><td>#").repeated(100),
                     "<table>" + QString("<td rowspan=99>#</td></tr>").repeated(500)}) {
        QTextDocument document;
        document.setHtml(plainHTML(html));
        int cells = 0;
        // Only direct children of the root frame are listed, which is enough because none of these
        // inputs puts a table inside a cell.
        for (auto *frame : document.rootFrame()->childFrames()) {
            if (const auto *table = qobject_cast<QTextTable *>(frame))
                cells += table->rows() * table->columns();
        }
        EXPECT_LE(cells, 5000) << qPrintable(html.left(50));
        EXPECT_EQ(document.toPlainText().count('#'), html.count('#')) << qPrintable(html.left(50));
    }
    // 300 rows of four columns make 1200 places, so an ordinary long table must keep its 900
    // cells.
    EXPECT_EQ(plainHTML("<table>" + QString("<tr><td colspan=2><td><td>").repeated(300)).count("<td"), 900);
}

TEST(LegalTest, ADocumentIsKeptForADayInItsLanguage)
{
    TestWorld world;
    DevService service;
    const auto asksAgain = [&] {
        const int before = service.asked("/legal");
        EXPECT_TRUE(await(LegalDocuments::shared().load(LegalDocumentType::termsOfService)).contains("Terms"));
        return service.asked("/legal") > before;
    };
    EXPECT_TRUE(asksAgain());
    // One second short of a day still uses the kept copy; the next second makes exactly 24 hours
    // and must already cause a request.
    world.advance(24h - 1s);
    EXPECT_FALSE(asksAgain());
    world.advance(1s);
    EXPECT_TRUE(asksAgain());
    // The copy has just been renewed, so only the change of language can explain another request.
    LocalizationManager::shared().setLanguage("de");
    EXPECT_TRUE(asksAgain());
}

TEST(LegalTest, ADocumentThatFailedLoadsAgainAndItsLinksOpenByKeyboard)
{
    TestWorld world;
    const TestAuthority authority("Legal");
    TestServer server(authority.issue({"localhost"}));
    TrustRoots::shared().add(authority.certificate());
    Program::shared().settings = {{"APIBaseURL", server.url("/api")},
                                  {"APIKeyPins", QString::fromLatin1(publicKeyPin(authority.certificate()))},
                                  {"PrivacyURL", "https://brand.example/privacy"}};
    TestAnswer answer{.status = 404};
    // The lambda holds a reference, so each later assignment to answer decides what the next
    // request gets.
    server.answer = [&](const Request &) { return answer; };

    QQuickView window(&Interface::shared(), nullptr);
    showPage(window, "LegalMenuView", {});
    window.resize(680, 600);
    Hands hands(window);
    const auto choose = [&](const char *key) {
        hands.tabTo(localized(key));
        hands.press(Qt::Key_Return);
    };
    choose("legal_privacy_policy");
    // With PrivacyURL set, the policy opens outside and the menu stays, hence no way back is
    // shown.
    EXPECT_FALSE(hands.sees(localized("back")));

    choose("legal_terms_of_service");
    ASSERT_TRUE(hands.waitFor(localized("error_connection")));
    answer = {.body = R"({"success": true, "termsOfService": ""})"};
    choose("retry");
    ASSERT_TRUE(hands.waitFor(localized("document_content_empty")));
    // Text wins over the flag: "success": false with a filled document is still displayed.
    answer = {.body = R"({"success": false, "termsOfService": "<p><a href='https://a.example/'>Our <b>site</b></a>)"
                      R"(</p><a href='mailto:help@a.example?attach=/etc/passwd'>mail</a>"})"};
    choose("retry");
    hands.tabTo("document");
    for (int link = 0; link < 2; ++link) {
        hands.press(Qt::Key_Tab);
        hands.press(Qt::Key_Return);
    }
    // The mail link loses its query, so only the address reaches the desktop.
    EXPECT_EQ(world.desktop.opened,
              QStringList({"https://brand.example/privacy", "https://a.example/", "mailto:help@a.example"}));

    hands.press(Qt::Key_Escape);
    EXPECT_TRUE(hands.waitFor(localized("legal_section")));
}

TEST(LegalTest, EveryLicenceThatIsPointedToIsThere)
{
    QStringList titles;
    QString whole;
    for (const auto &passage : AcknowledgementsModel().passages) {
        titles << passage.title;
        whole += passage.text + '\n';
    }
    EXPECT_TRUE(titles.contains("OpenSSL"));
    static const QRegularExpression pointer(R"(/usr/share/common-licenses/([A-Za-z]+-\d(\.\d)?))");
    for (auto pointers = pointer.globalMatch(whole); pointers.hasNext();) {
        const auto found = pointers.next();
        // Both sides must agree: a text is listed exactly when its file exists on the machine
        // running the test. For a path ending in LGPL-2.1 the title sought is "LGPL-2.1".
        EXPECT_EQ(titles.contains(found.captured(1)), QFile::exists(found.captured())) << qPrintable(found.captured());
    }
}
