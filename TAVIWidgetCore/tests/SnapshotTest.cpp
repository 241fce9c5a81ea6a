#include "Platform/files/Files.h"
#include "Platform/testing/TestWorld.h"
#include "TAVICore/brand/AppGroup.h"
#include "TAVICore/tunnel/TunnelRecords.h"
#include "TAVIWidgetCore/snapshot/VPNWidgetSnapshot.h"
#include "TAVIWidgetCore/snapshot/WidgetLabels.h"

#include <gtest/gtest.h>

TEST(Snapshot, KeepsItsFileFormat)
{
    TestWorld world;
    const auto file = *AppGroup::file("vpn-widget-snapshot.json");
    const auto moment = Clock::shared().date().addMSecs(250);
    VPNWidgetSnapshot{true, GeoResult{.ipv4 = "7.7.7.7", .fetchedAt = moment, .providerID = "p"}, moment}.save();
    EXPECT_EQ(Files::read(file),
              R"({"fetchedAt":"2023-11-14T22:13:20Z","geo":{"fetchedAt":"2023-11-14T22:13:20Z","ipv4":"7.7.7.7",)"
              R"("providerID":"p","vpnFlag":"unknown"},"isConnecting":false,"isVPNConnected":true})");
    EXPECT_EQ(VPNWidgetSnapshot::load()->geo->primaryIP(), "7.7.7.7");

    Files::replace(file, R"({"fetchedAt":"2023-11-14T22:13:20Z","isVPNConnected":true})");
    EXPECT_EQ(VPNWidgetSnapshot::load(), (VPNWidgetSnapshot{true, std::nullopt, Clock::shared().date()}));
    Files::replace(file, R"({"isVPNConnected":true})");
    EXPECT_FALSE(VPNWidgetSnapshot::load());
}

TEST(Snapshot, NamesTheAppliedLocation)
{
    TestWorld world;
    HostGroupMap::merge({{"hel1.example", "fi-hel"}});
    setLocationLabels({{"fi-hel", "Helsinki"}}, {{"fi-hel", "🇫🇮"}});
    const struct {
        QString group, host;
        std::optional<LocationLabel> label;
    } cases[] = {
        {"", "", std::nullopt},
        {"fi-hel", "other.example", LocationLabel{"Helsinki", "🇫🇮"}},
        {"FI-HEL", "", LocationLabel{"FI-HEL"}},
        {" ", "\nHEL1.example\n", LocationLabel{"Helsinki", "🇫🇮"}},
        {"ams2.example", "", LocationLabel{"ams2"}},
    };
    for (const auto &[group, host, label] : cases) {
        AppliedNode::setGroup(group);
        AppliedNode::setHost(host);
        EXPECT_EQ(appliedLocationLabel(), label) << qPrintable(group + host);
    }
}
