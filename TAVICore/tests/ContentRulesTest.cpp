/*
 * Builds Safari content rules from domain rules and a person's tunnel settings, then judges the
 * JSON by its effect: blocks() plays the browser and applies the rules to an address. The other
 * tests cover the cap on the list's length and what is handed out when the list's file is missing
 * or empty.
 */
#include "Platform/files/Files.h"
#include "Platform/testing/TestWorld.h"
#include "TAVICore/protection/SafariContentRules.h"

#include <gtest/gtest.h>

namespace {

using Rules = SafariContentRules;
using Tunnel = DNSProtectionZuriruRules::Rules;
using enum Rules::Blocker;

/// What a browser makes of the list: the last rule that matches counts.
bool blocks(const Rules::Built &list, const QString &address)
{
    bool isBlocked = false;
    for (const QJsonValue rule : QJsonDocument::fromJson(list.json).array()) {
        // Any other action lifts an earlier block, so an exception works only if it stands after
        // the rule it overrides.
        if (address.contains(QRegularExpression(rule["trigger"]["url-filter"].toString())))
            isBlocked = rule["action"]["type"] == "block";
    }
    return isBlocked;
}

} // namespace

TEST(ContentRulesTest, AListBlocksItsDomainsAndFollowsThePersonsSettings)
{
    // Nine rules leave four for ads: t.co once, local.fr, myshop.com and cdn.org. The rest are the
    // duplicate, the tracker, the switched-off local.de, the excepted a.b.shop.com and the
    // malformed name, and none of these counts as dropped.
    const QList<Rules::Rule> rules = {
        {"t.co", 1},         {"t.co", 1},       {"tracker.net", 2}, {"local.de", 1, 12}, {"local.fr", 1, 13},
        {"a.b.shop.com", 1}, {"myshop.com", 1}, {"cdn.org", 1},     {"x\"y.com|.*", 1},
    };
    // The first flag of an exception is for ads and the second for trackers, so tracker.net stays
    // blocked in the trackers list. Off codes join a rule's code and its kind: "12.1" switches off
    // local.de, but "13.2" leaves local.fr, which is of kind 1.
    const Tunnel tunnel{
        .exceptions = {{"shop.com", true, true}, {"good.cdn.org", true, false}, {"tracker.net", true, false}},
        .offCodes = {"12.1", "13.2", "0.1"}};
    const auto list = Rules::build(rules, ads, tunnel);
    EXPECT_EQ(list.kept, 4);
    EXPECT_EQ(list.dropped, 0);
    for (const auto *host : {"t.co", "a.b.t.co", "t.co:8443", "local.fr", "myshop.com", "bad.cdn.org"})
        EXPECT_TRUE(blocks(list, QString("https://%1/x").arg(host))) << host;
    // The dot must match literally (taco), and a name counts only from a label boundary (at.co) to
    // its end (t.com).
    for (const auto *host : {"t.com", "at.co", "taco", "local.de", "a.b.shop.com", "good.cdn.org", "tracker.net"})
        EXPECT_FALSE(blocks(list, QString("https://%1/x").arg(host))) << host;
    EXPECT_TRUE(blocks(Rules::build(rules, trackers, tunnel), "https://tracker.net/"));

    // The star switches off kind 1 whatever the code, including rules that have none.
    EXPECT_EQ(Rules::build(rules, ads, Tunnel{.offCodes = {"*.1"}}).json, Rules::emptyListJSON);
    EXPECT_EQ(Rules::build({{"shop.com", 1}}, ads, tunnel).json, Rules::emptyListJSON);
}

TEST(ContentRulesTest, WhatFindsNoRoomIsTakenFromTheGlobalRulesEnd)
{
    QList<Rules::Rule> rules;
    for (int number = 0; number < Rules::cap; ++number)
        rules.append({QString("d%1.com").arg(number), 1});
    rules.append({"local.de", 1, 12});
    const auto list = Rules::build(rules, ads, Tunnel{.exceptions = {{"shop.com", true, true}}});
    // The local rule and the exception take two places, so the last two global rules give way.
    // With 148997 as the last number kept, 148998 and 148999 are the ones missing.
    EXPECT_EQ(list.dropped, 2);
    EXPECT_EQ(list.json.count("trigger"), Rules::cap);
    EXPECT_TRUE(list.json.contains("local") && list.json.contains("d148997"));
    EXPECT_FALSE(list.json.contains("d148998"));
}

TEST(ContentRulesTest, AMissingOrEmptyFileGivesTheListThatBlocksNothing)
{
    const TestWorld world;
    Files::replace(*Rules::filePath(ads), "");
    EXPECT_EQ(Rules::rulesForExtension(ads), Rules::emptyListJSON);
    // The trackers file hasn't been written yet, so this is the missing file, while ads has the
    // empty one.
    EXPECT_EQ(Rules::rulesForExtension(trackers), Rules::emptyListJSON);
    Files::replace(*Rules::filePath(trackers), "[]");
    EXPECT_EQ(Rules::rulesForExtension(trackers), "[]");
}
