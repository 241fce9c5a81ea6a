/*
 * Checks how a client whose server fails asks the service for a replacement and what it does with
 * the reply. An ask reports the running group and host, reads a group or a configuration from the
 * reply, fetches the group's configuration from the list if needed, and stores the result as a
 * pending assignment. Each outcome is also written as an event, which the tests read back.
 */
#include "TAVICore/tunnel/ReplacementAsk.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/testing/AssigningServiceTest.h"
#include "TAVICore/tunnel/ZuriruFailRecord.h"

namespace {

class ReplacementAskTest : public AssigningServiceTest {
protected:
    ReplacementAskTest() { answer("/vpn/assignment", {{"replacementInfo", QJsonObject{{"group", "nl"}}}}); }

    Replacement ask() { return await(askReplacement(running, log)); }
};

} // namespace

TEST_F(ReplacementAskTest, TheNewGroupsConfigurationWaitsForTheNextStart)
{
    const auto device = SharedAuthKeychain::getOrCreateDeviceId();
    HostGroupMap::merge({{"old.example", "de 1"}});
    // The recorded failure becomes the reason in the request's URL, as parse_config_failed, and
    // still counts at an age of 119 s. The group "de 1" comes from the map entry for the running
    // host.
    ZuriruFailRecord::write("config_unparsed", "config", "");
    world.advance(119s);

    EXPECT_EQ(ask().config, assigned);
    EXPECT_EQ(PendingAssignment::stored()->config, assigned);
    EXPECT_EQ(PendingAssignment::stored()->source, "evacuation");
    EXPECT_EQ(takeEvents(),
              (QStringList{R"(replacement_requested app {"applied":"de 1","reason":"node_unreachable"})",
                           R"(replacement_answer app given {"from":"de 1","to":"nl"})"}));

    ASSERT_EQ(service.requests.size(), 3);
    const auto &report = service.requests.first(), &list = service.requests.last();
    EXPECT_EQ(report.url,
              "/api/mobile/vpn/assignment?nodeUnreachable=1&applied=de%201&appliedHost=old.example"
              "&reason=parse_config_failed");
    EXPECT_EQ(report.headers.value("Authorization"), "Bearer token");
    EXPECT_EQ(report.headers.value("X-Device-Id"), device);
    EXPECT_EQ(list.headers.value("Authorization") + list.headers.value("X-Device-Id"), "");
}

TEST_F(ReplacementAskTest, OnlyAVerdictUsesTheAskUp)
{
    // Status text is trimmed and lowercased before it is compared, so " NONE_FOUND " is a verdict,
    // while an unknown status is passed on as the result without being one. Host names are
    // compared without regard to case: OLD.example from the list is the running old.example, hence
    // same_node. An empty replacementInfo gives way to replacement.
    const struct {
        QByteArray reply, list;
        QString result;
        bool hasVerdict;
    } cases[] = {
        {"[]", "", "no_answer", false},
        {R"({"replacementStatus": " NONE_FOUND "})", "", "none_found", true},
        {R"({"replacementStatus": "later"})", "", "later", false},
        {R"({"replacement": "old.example", "config": "tt://ann:x@Old.example"})", "", "not_checked", false},
        {R"({"replacement": "nl"})", "tt://svc:x@channel", "config_fetch_failed", false},
        {R"({"replacementInfo": {}, "replacement": {"group": "nl"}})", "tt://bo:y@OLD.example", "same_node", true},
    };
    for (const auto &[reply, list, result, hasVerdict] : cases) {
        answers["/vpn/assignment"].body = reply;
        answers["/list"].body = list;
        const auto replacement = ask();
        EXPECT_EQ(takenEvents().last()["result"], result);
        EXPECT_EQ(replacement.hasVerdict, hasVerdict) << qPrintable(result);
        EXPECT_FALSE(replacement.config || PendingAssignment::stored()) << qPrintable(result);
    }

    // The list still holds the running host from the last case, so the configuration must be taken
    // from the reply itself.
    answer("/vpn/assignment", {{"config", assigned}});
    EXPECT_TRUE(ask().hasVerdict);
    EXPECT_EQ(PendingAssignment::stored()->source, "evacuation");
}

TEST_F(ReplacementAskTest, NobodyIsAskedWithEntriesOrWithoutAToken)
{
    VPNEntries::shared().enabled = true;
    VPNEntries::shared().save({.credentials = {{"u", "p"}}});
    EXPECT_FALSE(ask().hasVerdict);
    VPNEntries::shared().clear();
    world.keychain.locked = true;
    EXPECT_FALSE(ask().hasVerdict);
    EXPECT_EQ(service.arrivals, 0);
    EXPECT_EQ(takeEvents(), QStringList());
}

TEST_F(ReplacementAskTest, TheDirectAddressIsTheOnlyWayWhenThereIsOne)
{
    AppGroup::defaults().set("vpnBackendDirectIP", "127.0.0.2");
    EXPECT_EQ(ask().config, std::nullopt);
    AppGroup::defaults().set("vpnBackendDirectIP", "127.0.0.1");
    world.network.names.clear();
    EXPECT_EQ(ask().config, assigned);
}

TEST_F(ReplacementAskTest, AnAnswerAfterAChangeOfAccountIsNobodys)
{
    // Another program changes the account.
    beforeAnswer = [](const QString &path) {
        if (path == "/list")
            SharedAuthKeychain::saveUser(2, {}, {});
    };
    EXPECT_EQ(ask().config, std::nullopt);
    EXPECT_FALSE(PendingAssignment::stored());
}
