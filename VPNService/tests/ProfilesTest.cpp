#include "Platform/files/Files.h"
#include "Platform/texts/Texts.h"
#include "VPNService/ProfileStore.h"
#include "VPNService/tests/ServiceFixture.h"

namespace {

VPNProfile named(const QString &name)
{
    VPNProfile profile;
    profile.name = name;
    profile.configuration = {{"config", "line one\n\"two\""}};
    return profile;
}

QStringList namesIn(const QList<VPNProfile> &profiles)
{
    QStringList names;
    for (const auto &profile : profiles)
        names << profile.name;
    return names;
}

} // namespace

TEST(ProfilesTest, OnlyTheFirstNeedsPermission)
{
    TestWorld world;
    auto &vpn = world.vpn;
    vpn.permission = false;
    EXPECT_EQ(codeOf(vpn.save(named("a"))), 5);
    EXPECT_TRUE(await(vpn.loadAll()).isEmpty());

    vpn.permission.reset();
    const auto first = start(vpn.save(named("b")));
    const auto second = start(vpn.save(named("c")));
    world.advance(600s);
    EXPECT_FALSE(first.isDone());
    EXPECT_TRUE(await(vpn.loadAll()).isEmpty()) << "the service goes on answering";
    vpn.answer(true);
    settle();
    EXPECT_EQ(vpn.connection(first.result()).status.get(), TunnelStatus::disconnected);

    await(vpn.save(named("a")));
    EXPECT_EQ(namesIn(await(vpn.loadAll())), (QStringList{"b", "c", "a"}));
    EXPECT_EQ(vpn.questions, 2);
}

TEST(ProfilesTest, OutliveTheServiceInAFileForTheirOwner)
{
    TestWorld world;
    const auto saved = await(world.vpn.save(named("a")));
    EXPECT_FALSE(QFile::permissions(ProfileStore::path()) & (QFile::ReadGroup | QFile::ReadOther));

    const auto found = TestVPN().profiles().value(0);
    EXPECT_EQ(found.id(), saved.id());
    EXPECT_EQ(VPNSettings(found), VPNSettings(named("a")));
}

TEST(ProfilesTest, AnUnreadableFileIsNoEmptyListButADamagedOneIs)
{
    TestWorld world;
    Files::makeFolder(ProfileStore::path());
    EXPECT_EQ(codeOf(world.vpn.loadAll()), 5);
    EXPECT_EQ(codeOf(world.vpn.save(named("a"))), 5);

    Files::remove(ProfileStore::path());
    Files::replace(ProfileStore::path(), R"([{"id":)");
    await(world.vpn.save(named("a")));
    EXPECT_EQ(namesIn(await(world.vpn.loadAll())), QStringList{"a"});
}

using ProfileChangesTest = ServiceFixture;

TEST_F(ProfileChangesTest, ALateSaveWritesOnlyWhatItChanged)
{
    profile.isOnDemandEnabled = true;
    profile = await(vpn.save(profile));
    auto late = await(vpn.reload(profile));

    profile.isOnDemandEnabled = false;
    await(vpn.save(profile));
    late.name = "Renamed";
    late = await(vpn.save(late));
    EXPECT_EQ(late.name, "Renamed");
    EXPECT_FALSE(late.isOnDemandEnabled);
    EXPECT_EQ(late.configuration["config"], "a");
}

TEST_F(ProfileChangesTest, WhatCannotBeWrittenDoesNotCount)
{
    Files::remove(ProfileStore::path());
    Files::makeFolder(ProfileStore::path());
    profile.name = "Renamed";
    EXPECT_EQ(codeOf(vpn.save(profile)), 5);
    EXPECT_EQ(await(vpn.reload(profile)).name, "Mine");
}

TEST_F(ProfileChangesTest, DisablingOrRemovingEndsTheTunnel)
{
    raise();
    profile.isEnabled = false;
    profile = await(vpn.save(profile));
    EXPECT_EQ(statuses(), (Statuses{disconnecting, disconnected}));
    EXPECT_EQ(codeOf(tunnel.start()), 2);

    profile.isEnabled = true;
    profile = await(vpn.save(profile));
    raise();
    await(vpn.remove(profile));
    EXPECT_EQ(statuses(), (Statuses{disconnecting, disconnected, invalid}));
    EXPECT_EQ(vpn.stops, (QList{StopReason::configurationDisabled, StopReason::configurationRemoved}));
    EXPECT_EQ(codeOf(tunnel.start()), 1);
    EXPECT_EQ(codeOf(vpn.reload(profile)), 1);
    EXPECT_EQ(codeOf(vpn.save(profile)), 4);
}

TEST(ProfilesTest, TheQuestionSpeaksForTheProgramThatAsks)
{
    TestWorld world;
    Texts::shared().language = "hy";
    await(world.vpn.save(named("a")));
    const auto &[program, language, profile] = world.vpn.lastQuestion;
    EXPECT_EQ(QStringList({program, language, profile}), QStringList({QCoreApplication::applicationName(), "hy", "a"}));
}
