/*
 * Checks how profiles are saved, kept in their file and removed, and what that does to a running
 * tunnel. The first tests cover the permission question and the file; those on the fixture cover
 * changes to one existing profile. FullDisk makes writes fail while it is in scope, and a fresh
 * ProfileStore shows what the file really holds.
 */
#include "Platform/files/Files.h"
#include "Platform/testing/FullDisk.h"
#include "Platform/texts/Texts.h"
#include "VPNService/ProfileStore.h"
#include "VPNService/VPNService.h"
#include "VPNService/tests/ServiceFixture.h"

namespace {

// The provider follows from the name: "a" gives "example.a". The line break and the quotes in the
// configuration must survive the file.
VPNProfile named(const QString &name)
{
    VPNProfile profile;
    profile.name = name;
    profile.provider = "example." + name;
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
    // False refuses each question at once; without a value, as below, a question stays open until
    // the test answers it.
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

    // The yes to "b" did not cover "c", which was already waiting and gets its own question.
    vpn.answer(true);
    await(second);
    // Nobody answers here, so this would hang if a program with a profile were asked again. The
    // three questions are the refused "a", "b" and "c".
    await(vpn.save(named("a")));
    EXPECT_EQ(namesIn(await(vpn.loadAll())), (QStringList{"b", "c", "a"}));
    EXPECT_EQ(vpn.questions, 3);
}

TEST(ProfilesTest, AnAnswerCountsOnlyForTheProfileThatTheQuestionNames)
{
    TestWorld world;
    auto &vpn = world.vpn;
    vpn.permission.reset();
    const auto ours = start(vpn.save(named("ours")));
    settle();
    // It keeps the provider of "ours" and differs in name only, which is enough to need a question
    // of its own.
    auto posing = named("ours");
    posing.name = "posing";
    const QList others{start(vpn.save(named("theirs"))), start(vpn.save(posing))};
    settle();
    EXPECT_EQ(vpn.questions, 1) << "one at a time";
    vpn.answer(true);
    EXPECT_EQ(await(ours).name, "ours");
    // The waiting questions come in the order of their saves, each after the answer to the one
    // before.
    for (const auto *name : {"theirs", "posing"}) {
        settle();
        EXPECT_EQ(vpn.lastQuestion.profile, name);
        vpn.answer(false);
    }
    for (const auto &other : others)
        EXPECT_EQ(codeOf(other), 5);
    EXPECT_EQ(namesIn(await(vpn.loadAll())), QStringList{"ours"});
}

TEST(ProfilesTest, SavesThatWaitedForOneQuestionAndNameOneProviderGetOneProfile)
{
    TestWorld world;
    world.vpn.permission.reset();
    const auto first = start(world.vpn.save(named("a")));
    const auto second = start(world.vpn.save(named("a")));
    settle();
    world.vpn.answer(true);
    // The one yes serves both saves, and the second gets the profile that the first has made.
    EXPECT_EQ(await(first).id(), await(second).id());
    EXPECT_EQ(world.vpn.profiles().size(), 1);
}

TEST(ProfilesTest, ASwitchOffThatTheFileRefusedIsWrittenAtTheServicesEnd)
{
    TestWorld world;
    // The other surroundings stay empty: add() asks nothing, and no tunnel starts here.
    VPNService service({.announce = [](const TunnelState &) {}});
    const auto id = service.add({}).id;
    {
        const FullDisk full;
        service.handle({VPNRequest::Operation::save, id, {{"isEnabled", false}}}, [](const VPNAnswer &) {});
    }
    // A new store reads the file, which still has the old value although the service has accepted
    // the switch.
    EXPECT_TRUE(ProfileStore().find(id)->settings.isEnabled);
    await(service.end());
    EXPECT_FALSE(ProfileStore().find(id)->settings.isEnabled);
}

TEST(ProfilesTest, OutliveTheServiceInAFileForTheirOwner)
{
    TestWorld world;
    const auto saved = await(world.vpn.save(named("a")));
    EXPECT_FALSE(QFile::permissions(ProfileStore::path()) & (QFile::ReadGroup | QFile::ReadOther));

    // A second service in the same world has only the file to learn the profile from.
    const auto found = TestVPN().profiles().value(0);
    EXPECT_EQ(found.id(), saved.id());
    EXPECT_EQ(VPNSettings(found), VPNSettings(named("a")));
}

TEST(ProfilesTest, AnUnreadableFileIsNoEmptyListButADamagedOneIs)
{
    TestWorld world;
    // A folder in the file's place can't be read as a file. If that passed for an empty list, the
    // next save could replace profiles that are still there.
    Files::makeFolder(ProfileStore::path());
    EXPECT_EQ(codeOf(world.vpn.loadAll()), VPNError::storageFailed);
    EXPECT_EQ(codeOf(world.vpn.save(named("a"))), VPNError::storageFailed);

    Files::remove(ProfileStore::path());
    // JSON that breaks off holds nothing to keep, so the list counts as empty and can be written
    // again.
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
    // This copy still has on-demand switched on, as it was when loaded. Only the name differs from
    // what was loaded, so the save must not switch it on again.
    late.name = "Renamed";
    late = await(vpn.save(late));
    EXPECT_EQ(late.name, "Renamed");
    EXPECT_FALSE(late.isOnDemandEnabled);
    EXPECT_EQ(late.configuration["config"], "a");
}

TEST_F(ProfileChangesTest, WhatCannotBeWrittenDoesNotCount)
{
    const FullDisk full;
    // Nothing has changed, so nothing needs writing and the full disk doesn't matter.
    EXPECT_EQ(codeOf(vpn.save(profile)), 0);
    profile.name = "Renamed";
    EXPECT_EQ(codeOf(vpn.save(profile)), VPNError::storageFailed);
    EXPECT_EQ(codeOf(vpn.remove(profile)), VPNError::storageFailed);
    EXPECT_EQ(await(vpn.reload(profile)).name, "Mine");
    EXPECT_EQ(ProfileStore().all().size(), 1);
    // The failed removal has left the profile usable.
    raise();
}

TEST_F(ProfileChangesTest, ASwitchOffHoldsOnAFullDiskAndIsWrittenOnceThereIsRoom)
{
    profile.isOnDemandEnabled = true;
    profile = await(vpn.save(profile));
    ASSERT_EQ(statuses(), (Statuses{connecting, connected}));
    {
        const FullDisk full;
        profile.isOnDemandEnabled = false;
        // An await that returns means that the service has accepted the switch without room to
        // write it.
        profile = await(vpn.save(profile));
        tunnel.stop();
        // A stop alone holds on-demand back for a minute, so ten minutes of quiet show that it is
        // really off.
        world.advance(600s);
        EXPECT_EQ(statuses(), (Statuses{disconnecting, disconnected}));
        EXPECT_EQ(codeOf(vpn.save(profile)), 0);
        raise();

        // In a mixed change the switch-off takes effect, ending the tunnel, while the call still
        // fails because of the name.
        profile.isEnabled = false;
        profile.name = "Renamed";
        EXPECT_EQ(codeOf(vpn.save(profile)), VPNError::storageFailed);
        EXPECT_EQ(statuses(), (Statuses{disconnecting, disconnected}));
        EXPECT_EQ(codeOf(tunnel.start()), 2);
    }
    // The retry writes both switches, but not the name, whose save was reported as failed.
    world.advance(ProfileStore::retryPeriod);
    const auto written = ProfileStore().all().first().settings;
    EXPECT_FALSE(written.isOnDemandEnabled || written.isEnabled);
    EXPECT_EQ(written.name, "Mine");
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
    // Removal adds a last status, invalid, after the tunnel is down.
    EXPECT_EQ(statuses(), (Statuses{disconnecting, disconnected, invalid}));
    EXPECT_EQ(vpn.stops, (QList{StopReason::configurationDisabled, StopReason::configurationRemoved}));
    // A removed profile gives other codes than a disabled one: 1 for a start or a reload and 4 for
    // a save, against 2 for a start above.
    EXPECT_EQ(codeOf(tunnel.start()), 1);
    EXPECT_EQ(codeOf(vpn.reload(profile)), 1);
    EXPECT_EQ(codeOf(vpn.save(profile)), 4);
}

TEST(ProfilesTest, TheQuestionSpeaksForTheProgramThatAsks)
{
    TestWorld world;
    Texts::shared().language = "hy";
    await(world.vpn.save(named("a")));
    // The names bind by position, and all three are strings, so a new order of the fields would
    // show only in the comparison below.
    const auto &[program, language, profile] = world.vpn.lastQuestion;
    EXPECT_EQ(QStringList({program, language, profile}), QStringList({QCoreApplication::applicationName(), "hy", "a"}));
}
