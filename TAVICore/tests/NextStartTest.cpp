#include "Platform/defaults/Defaults.h"
#include "Platform/files/Files.h"
#include "Platform/process/Program.h"
#include "Platform/testing/TestWorld.h"
#include "TAVICore/brand/AppGroup.h"
#include "TAVICore/tunnel/ServiceChannel.h"
#include "TAVICore/tunnel/TunnelConfigFile.h"
#include "TAVICore/tunnel/TunnelRecords.h"

#include <gtest/gtest.h>

namespace {

class NextStartTest : public testing::Test {
protected:
    NextStartTest() { Program::shared().settings["ServiceAccountMarkers"] = QJsonArray{"svc"}; }

    static void writeFile(const QByteArray &content) { Files::replace(*TunnelConfigFile::path(), content); }
    ServiceChannelCapVerdict::Kind check() const { return serviceChannelCapCheck(channel).kind; }

    TestWorld world;
    const QString channel = "tt://svc:x@channel", personal = "tt://ann:x@node";
};

using enum ServiceChannelCapVerdict::Kind;

} // namespace

TEST_F(NextStartTest, TheFileHoldsNoCredentialsOfEntriesAndRoutesOfTheChannelAlone)
{
    EXPECT_TRUE(TunnelConfigFile::write("tt://ann:x@node?entry=1", {"10.0.0.0/8"}));
    EXPECT_EQ(Files::read(*TunnelConfigFile::path()), R"({"config":"tt://node?entry=1","protocol":"trusttunnel"})");
    TunnelConfigFile::write(channel, {" 10.0.0.0/8", "", "::/0\t"});
    EXPECT_EQ(serviceChannelRoutes(channel), (QStringList{"10.0.0.0/8", "::/0"}));
    EXPECT_EQ(serviceChannelRoutes(personal), QStringList());

    writeFile(R"({"config": "tt://node", "port": 1})");
    EXPECT_FALSE(TunnelConfigFile::read());
    writeFile("{}");
    EXPECT_EQ(TunnelConfigFile::read()->config, std::nullopt);
    writeFile(R"({"config": ""})");
    EXPECT_EQ(TunnelConfigFile::read()->config, "");
}

TEST_F(NextStartTest, AChannelThatWasCutStaysAwayForSixHours)
{
    AppGroup::defaults().set("vpnLimitedBackendCIDRs", QStringList{"10.0.0.0/8"});
    EXPECT_EQ(serviceChannelCapCheck(personal).kind, within);
    EXPECT_EQ(serviceChannelUptime(), std::nullopt);
    EXPECT_TRUE(AppGroup::defaults().has("vpnLimitedBackendCIDRs"));

    TunnelConfigFile::write(channel);
    ServiceChannelMarks::update([](auto &marks) { marks = {.active = true, .sessionId = "named"}; });
    EXPECT_EQ(check(), within);
    EXPECT_EQ(ServiceChannelMarks::stored(), (ServiceChannelMarks{true, TestClock::start, "named"}));
    EXPECT_FALSE(AppGroup::defaults().has("vpnLimitedBackendCIDRs"));
    world.advance(300s);
    EXPECT_EQ(check(), within);
    world.advance(0.9s);
    EXPECT_EQ(check(), cut);
    EXPECT_EQ(serviceChannelUptime(), 300);

    leaveServiceChannel();
    EXPECT_FALSE(isServiceChannelUp());
    world.advance(21299s);
    EXPECT_EQ(check(), cut);
    world.advance(1s);
    EXPECT_EQ(check(), within);
    EXPECT_EQ(serviceChannelUptime(), 0);

    const auto session = ServiceChannelMarks::stored().sessionId;
    world.clock.jump(-1h);
    EXPECT_EQ(check(), within);
    EXPECT_EQ(ServiceChannelMarks::stored().activatedAt, world.clock.now());
    EXPECT_NE(ServiceChannelMarks::stored().sessionId, session);
}

TEST_F(NextStartTest, TheChannelHandsOverToThePersonsOwnConfiguration)
{
    check();
    world.advance(7h);
    AppGroup::defaults().set("personalConfigForOnDemand", "tt://ann:x@old");
    EXPECT_EQ(serviceChannelCapCheck(channel).config, "tt://ann:x@old");
    world.keychain.locked = true;
    EXPECT_FALSE(cachePersonalConfig(personal));
    EXPECT_EQ(cachedPersonalConfig(), "tt://ann:x@old");
    world.keychain.locked = false;
    EXPECT_TRUE(cachePersonalConfig(channel));
    EXPECT_EQ(cachedPersonalConfig(), std::nullopt);
    cachePersonalConfig(personal);

    // A file that can't be written.
    Files::makeFolder(*TunnelConfigFile::path());
    leaveServiceChannel();
    EXPECT_EQ(check(), handOver);

    TunnelConfigFile::remove();
    leaveServiceChannel();
    EXPECT_EQ(appGroupZuriruConfig(), personal);
    EXPECT_EQ(ServiceChannelMarks::stored(), ServiceChannelMarks());
    EXPECT_TRUE(removeCachedPersonalConfig());
    EXPECT_EQ(cachedPersonalConfig(), std::nullopt);
}

TEST_F(NextStartTest, AnAssignmentIsSpentByAttemptsOrAge)
{
    PendingAssignment::store("tt://a", "poll");
    EXPECT_EQ(PendingAssignment::countAttempt(), 1);
    EXPECT_FALSE(PendingAssignment::stored()->isSpent());
    PendingAssignment::countAttempt();
    EXPECT_TRUE(PendingAssignment::stored()->isSpent());

    PendingAssignment::store("tt://b", "evacuation");
    EXPECT_FALSE(PendingAssignment::dropIf("tt://a"));
    world.advance(6h);
    EXPECT_FALSE(PendingAssignment::stored()->isSpent());
    world.advance(1s);
    EXPECT_TRUE(PendingAssignment::stored()->isSpent());
    EXPECT_TRUE(PendingAssignment::dropIf("tt://b"));
    EXPECT_FALSE(PendingAssignment::drop());
}

TEST_F(NextStartTest, APlannedTeardownAgesWithTheMachinesUptime)
{
    EXPECT_FALSE(PlannedTeardown::isYoungerThan(1000000h));
    PlannedTeardown::mark();
    world.clock.jump(-1h);
    world.advance(9s);
    EXPECT_TRUE(PlannedTeardown::isYoungerThan(10s));
    world.advance(1s);
    EXPECT_FALSE(PlannedTeardown::isYoungerThan(10s));
    AppGroup::defaults().set("vpnPlannedTeardownUptime", 1e6);
    EXPECT_FALSE(PlannedTeardown::isYoungerThan(120s));
}
