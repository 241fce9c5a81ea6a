#include "Platform/log/LogRedaction.h"
#include "Platform/log/Logger.h"
#include "Platform/testing/RecordedLog.h"

#include <gtest/gtest.h>

TEST(LogTest, PrintsWhatIsOnAndHidesWhatIsPrivate)
{
    const RecordedLog log;
    const Logger logger("Auth");
    const QString secret = "ann@example.org";
    logger.debug("never seen");
    logger.info("%s took %lds", "sign-in", 3);
    logger.error("no such person: %@", redacted(secret));
    EXPECT_EQ(log.lines(), QStringList({"info Auth: sign-in took 3s", "error Auth: no such person: <private>"}));

    QLoggingCategory::setFilterRules("Auth.debug=true");
    logger.debug("100% seen");
    QLoggingCategory::setFilterRules({});
    EXPECT_EQ(log.lines().last(), "debug Auth: 100% seen");
}

TEST(LogTest, LinksAreShownWithoutPasswordAndQuery)
{
    EXPECT_EQ(LogRedaction::url("https://ann:secret@host:8443/list/id?key=abc#x"), "https://host/…(15 chars)");
    EXPECT_EQ(LogRedaction::url("secret"), "<url>");
    const std::pair<QString, QString> cases[] = {
        {"", "<empty>"},
        {"trusttunnel://ann:secret@host:443?token=x", "trusttunnel://ann:***@host:443 (41 chars)"},
        {"trusttunnel://ann:sec@ret@host:443#Home", "trusttunnel://ann:***@host:443#Home (39 chars)"},
        {"trusttunnel://:secret@host", "trusttunnel://?:***@host (26 chars)"},
        {"tt://ann:secret@?token=x", "tt://ann:***@ (24 chars)"},
        {"https://host/path?next=a@b", "<26 chars, not a URI>"},
        {"tt://ann@mail:se/cret@host", "<26 chars, not a URI>"},
        {"{\"password\": \"secret\"}", "<22 chars, not a URI>"},
    };
    for (const auto &[text, shown] : cases)
        EXPECT_EQ(LogRedaction::uri(text), shown);
}

TEST(LogTest, SecretsAreMaskedWhereverTheyStand)
{
    const std::pair<QString, QString> cases[] = {
        {"dial tt://ann:sec@ret@host:443 failed", "dial tt://ann:***@host:443 failed"},
        {"dial tt://ann:se/cret@host failed, tell b@c", "dial tt://ann:***@host failed, tell b@c"},
        {"dial tt://ann@mail:sec@re/t@host failed", "dial tt://***@mail:***@host failed"},
        {"GET https://host/list?user=7&id=9 gave 500", "GET https://host/list?*** gave 500"},
        {"Password = \"two words\", rest", "Password = ***, rest"},
        {R"(password = "cut off)", "password = ***"},
        {R"({"password":"a \" b","port":1})", R"({"password":***,"port":1})"},
        {R"(got "{\"password\":\"a \\\" b\",\"port\":1}")", R"(got "{\"password\":***,\"port\":1}")"},
        {R"({"token":"abc","port":443})", R"({"token":***,"port":443})"},
        {"Authorization: Bearer abc.def sent", "Authorization: Bearer *** sent"},
        {R"({"authorization":"abc"})", R"({"authorization":"***"})"},
        {"dial tt://abc123@host:443 failed", "dial tt://***@host:443 failed"},
        {"tt://abc123@host:443?mail=a@b", "tt://***@host:***@b"},
        {R"({"link":"tt:\/\/ann:secret@host"})", R"({"link":"tt:\/\/ann:***@host"})"},
        {R"({\\\"password\\\":\\\"a b\\\",\\\"port\\\":1})", R"({\\\"password\\\":***,\\\"port\\\":1})"},
        {R"({'password': 'a " b', 'port': 1})", "{'password': ***, 'port': 1}"},
        {R"x(password: Some("a b"), port: 1)x", "password: ***), port: 1"},
        {"Authorization: abcdef sent", "Authorization: ***"},
        {"Authorization: Negotiate abc1 sent", "Authorization: *** sent"},
        {"authorization: 'Basic abc'", "authorization: 'Basic ***'"},
        {"psk: abc def", "psk: *** def"},
        {"connected to host:443 as ann", "connected to host:443 as ann"},
    };
    for (const auto &[text, shown] : cases)
        EXPECT_EQ(LogRedaction::secrets(text), shown);
}
