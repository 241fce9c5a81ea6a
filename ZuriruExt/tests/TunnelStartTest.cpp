#include "ZuriruExt/tests/ProviderFixture.h"

#include "Platform/files/Files.h"
#include "TAVICore/protection/DNSProtectionZuriruRules.h"
#include "TAVICore/tunnel/DesiredState.h"
#include "TAVICore/tunnel/ProfileDocument.h"
#include "TAVICore/tunnel/ProviderMessages.h"
#include "TAVICore/tunnel/RoutingLists.h"
#include "TAVICore/tunnel/ServiceChannel.h"
#include "TAVICore/tunnel/StartMarks.h"
#include "TAVICore/tunnel/TrustZuriruConfig.h"
#include "TAVICore/tunnel/ZuriruEntryRecord.h"
#include "TAVICore/tunnel/ZuriruFailRecord.h"
#include "TAVICore/tunnel/ZuriruLifeRecord.h"
#include "TAVICore/tunnel/ZuriruLogFiles.h"
#include "ZuriruExt/start/EndpointCapture.h"

using TunnelStartTest = ProviderFixture;
using LogLevel = EnginePlugin::LogLevel;

TEST_F(TunnelStartTest, RefusesAStartAgainstThePersonsWishAndCountsNoDeath)
{
    DesiredState::set(false, "widget");
    const auto error = raise();
    ASSERT_TRUE(error && error->waitsFor);
    EXPECT_EQ(error->code, -4);
    EXPECT_EQ(Defaults::suite(error->waitsFor->suite).get<bool>(error->waitsFor->key), false);
    EXPECT_EQ(ZuriruFailRecord::last()->text, "gate=desired_off origin=system by=widget");
    EXPECT_TRUE(engine.documents.isEmpty());

    ZuriruFailRecord::write("session_lost", "zuriru", "The session is lost");
    EXPECT_TRUE(raise());
    EXPECT_EQ(ZuriruFailRecord::last()->reason, "session_lost");

    DesiredState::set(true, "app:connect");
    EXPECT_FALSE(raise());
    EXPECT_FALSE(ZuriruFailRecord::last());
    EXPECT_EQ(takeUnreportedZuriruDeaths().count, 0);
}

TEST(TunnelStartWithoutEngineTest, FailsForGoodAndUsesNothingUp)
{
    const TestWorld world;
    RecordingHost host;
    PacketZuriruProvider provider(host);
    TunnelConfigFile::write("tt://ann:secret@192.0.2.1");
    PendingAssignment::store("tt://ann:secret@192.0.2.2?entry=2", "poll");
    try {
        await(provider.start({}));
        ADD_FAILURE();
    } catch (const VPNError &error) {
        EXPECT_STREQ(error.what(), "ZuriruExt -5: No tunnel engine is installed");
        EXPECT_TRUE(error.isFinal);
    }
    EXPECT_EQ(PendingAssignment::stored()->failures, 0);
    EXPECT_TRUE(VPNEntries::shared().recentlyFailedAt().isEmpty());
}

TEST_F(TunnelStartTest, TakesTheFirstSourceThatHasAConfiguration)
{
    struct Case {
        std::optional<QByteArray> file;
        bool inProfile;
        TunnelOptions options;
        const char *source;
        QString outcome;
    };
    const TunnelOptions options{{{"config", "tt://a:b@192.0.2.1?sni=options"}}};
    const Case cases[] = {
        {R"({"config":"tt://a:b@192.0.2.1?sni=file"})", true, options, "app_group_uri", R"("file")"},
        {R"({"config":["x"]})", true, options, "provider_toml", R"("profile")"},
        {"{}", false, options, "options", R"("options")"},
        {R"({"config":""})", true, options, "app_group_any", "gate=no_config origin=app file=no_config_key:13"},
        {"{}", false, std::nullopt, "app_group_any", "gate=no_config origin=system file=no_config_key:2"},
        {"{", false, QMap<QString, QString>(), "options", "gate=no_config origin=app file=bad_json:1"},
        {std::nullopt, false, QMap<QString, QString>(), "options", "gate=no_config origin=app file=missing"},
    };
    for (const auto &one : cases) {
        TunnelConfigFile::remove();
        if (one.file)
            Files::replace(*TunnelConfigFile::path(), *one.file);
        host.settings.configuration.clear();
        if (one.inProfile)
            host.settings.configuration["config"] = "tt://a:b@192.0.2.1?sni=profile";
        const auto error = raise(one.options);
        EXPECT_EQ(error ? ZuriruFailRecord::last()->text : setting("hostname"), one.outcome);
        EXPECT_EQ(StartMarks::configSource(), one.source) << one.outcome.toStdString();
        if (!error)
            lower();
    }
}

TEST_F(TunnelStartTest, HandsTheEngineLiteralAddressesOnly)
{
    world.network.names["six.example"] = {QHostAddress("2001:db8::6"), QHostAddress("192.0.2.6")};
    const std::pair<QString, QString> cases[] = {
        {"tt://a:b@six.example", R"(["[2001:db8::6]:8444", "192.0.2.6:8444"])"},
        {"tt://a:b@[2001:db8::1]:443", R"(["[2001:db8::1]:443"])"},
        {"tt://a:b@gone.example?addrs=192.0.2.1:1,192.0.2.2:2", R"(["192.0.2.1:1", "192.0.2.2:2"])"},
        {R"({"sni":"a","host":"six.example","port":1,"password":"loglevel"})", R"(["[2001:db8::6]:1", "192.0.2.6:1"])"},
        {"tt://a:b@gone.example", "Configuration error: dns_unresolved: gone.example"},
        {"vless://a@b", "Invalid config format"},
    };
    for (const auto &[config, outcome] : cases) {
        TunnelConfigFile::write(config);
        const auto error = raise();
        EXPECT_EQ(error ? error->text : setting("addresses"), outcome);
        if (!error)
            lower();
    }
    EXPECT_EQ(ZuriruFailRecord::last()->reason, "dns_unresolved");
}

TEST_F(TunnelStartTest, PassesADocumentOnAsItIsAndLeavesItsPasswordNowhere)
{
    RoutingLists::storeDirectAccessDomains({"bank.example"});
    const QString document = "[endpoint]\nname = \"x://y\"\npassword = \"hun@ter2\"";
    host.settings.configuration["config"] = document;
    TunnelConfigFile::remove();
    engine.failures = {{"Engine", 1, "can't use " + document}};
    EXPECT_FALSE(raise().value().text.contains("ter2"));
    EXPECT_FALSE(ZuriruFailRecord::last()->text.contains("ter2"));
    EXPECT_FALSE(raise());
    engine.listener->gaveUp({{"Engine", 1, "lost " + document}});
    EXPECT_EQ(engine.documents.last(), document);
    engine.listener->logged(LogLevel::warn, "retrying with " + document);
    engine.listener->logged(LogLevel::info, "chatter");
    settle();

    EXPECT_TRUE(host.cancels.value(0).startsWith("lost") && !host.cancels.value(0).contains("ter2"));
    EXPECT_TRUE(hasLogged("TT[warn] retrying"));
    EXPECT_FALSE(hasLogged("chatter"));
    EXPECT_FALSE(hasLogged("ter2"));
    QDirIterator files(*AppGroup::file(""), QDir::Files, QDirIterator::Subdirectories);
    while (files.hasNext())
        EXPECT_FALSE(Files::read(files.next())->contains("ter2")) << files.fileName().toStdString();
}

TEST_F(TunnelStartTest, AddsThePersonsListsButKeepsTheServiceChannelNarrow)
{
    const QString fallback = "&dns_fallback=192.0.2.53";
    RoutingLists::storeDirectAccessDomains({"bank.example"});
    DNSProtectionZuriruRules::save({.countryList = {{DNSProtectionCountry()}}, .exceptions = {{{"shop.example"}}}});
    TunnelConfigFile::write(own + fallback);
    ASSERT_FALSE(raise());
    EXPECT_EQ(setting("exclusions"), R"(["bank.example"])");
    EXPECT_TRUE(setting("dns_filter_exceptions").contains("shop.example"));
    lower();

    TunnelConfigFile::write(channel + fallback, {"10.1.2.0/24", "10.9.0.0/16"});
    ASSERT_FALSE(raise());
    EXPECT_EQ(setting("included_routes"), R"(["10.1.2.0/24", "10.9.0.0/16"])");
    EXPECT_EQ(setting("dns_upstreams"), R"(["tcp://10.1.2.0:53"])");
    EXPECT_EQ(setting("dns_fallback_upstreams") + setting("dns_filter_exceptions"), "");
    lower();

    RoutingLists::storeLimitedDns({"tls://10.1.2.3"});
    TunnelConfigFile::write(channel, {"10.1.2.0/24"});
    ASSERT_FALSE(raise());
    EXPECT_EQ(setting("dns_upstreams"), R"(["tls://10.1.2.3"])");
}

TEST_F(TunnelStartTest, GivesAnAssignmentTwoAttempts)
{
    PendingAssignment::store(assigned, "poll");
    engine.failures = {refusal, refusal};
    for (const bool isKept : {true, false}) {
        EXPECT_TRUE(raise());
        EXPECT_EQ(setting("hostname"), R"("assigned.example")");
        EXPECT_EQ(PendingAssignment::stored().has_value(), isKept);
    }

    // One that never reaches the engine is used up all the same.
    PendingAssignment::store("tt://ann:hunter2@gone.example", "poll");
    EXPECT_TRUE(raise());
    EXPECT_TRUE(raise());
    EXPECT_FALSE(raise());
    EXPECT_EQ(setting("hostname"), R"("own.example")");
    EXPECT_FALSE(PendingAssignment::stored());
}

TEST_F(TunnelStartTest, DropsAnAssignmentThatIsObsolete)
{
    const std::function<void()> changes[] = {
        [] { PendingAssignment::store("[endpoint]", "poll"); },
        [this] { world.clock.jump(6h + 1s); },
        [this] {
            world.clock.jump(1s);
            TunnelConfigFile::noteWrittenByApp();
        },
        [] { ImportedSource::note("https://friend.example/configs"); },
        [] {
            ImportedSource::note({});
            storeEntries();
        },
    };
    for (const auto &change : changes) {
        PendingAssignment::store(assigned, "poll");
        change();
        ASSERT_FALSE(raise());
        EXPECT_EQ(setting("hostname"), R"("own.example")");
        EXPECT_FALSE(PendingAssignment::stored());
        lower();
    }
}

TEST_F(TunnelStartTest, ClearsTheAppliedAssignmentButNotOneThatCameMeanwhile)
{
    storeEntries();
    PendingAssignment::store(entryLink(1), "poll");
    ASSERT_FALSE(raise());
    EXPECT_EQ(setting("password"), R"("entry-secret")");
    EXPECT_EQ(AppliedNode::host(), "n1.example");
    EXPECT_FALSE(PendingAssignment::stored());
    lower();

    PendingAssignment::store(entryLink(2), "poll");
    engine.holdsStarts = true;
    const auto starting = start(provider.start({}));
    settle();
    PendingAssignment::store(entryLink(3), "evacuation");
    engine.listener->started({});
    await(starting);
    EXPECT_EQ(PendingAssignment::stored()->config, entryLink(3));
}

TEST_F(TunnelStartTest, MovesOffAFailedEntryWithinItsLocation)
{
    storeEntries();
    TunnelConfigFile::write(entryLink(1));
    engine.failures = {refusal, refusal};
    EXPECT_TRUE(raise());
    EXPECT_EQ(setting("hostname"), R"("n1.example")");
    EXPECT_TRUE(raise());
    EXPECT_EQ(setting("hostname"), R"("n2.example")");
    EXPECT_EQ(setting("addresses"), R"(["198.51.100.2:443", "[2001:db8::2]:443"])");
    EXPECT_EQ(setting("password"), R"("entry-secret")");
    EXPECT_EQ(ZuriruEntryRecord::startedEntryId(), 2);

    EXPECT_FALSE(raise());
    EXPECT_EQ(setting("hostname"), R"("n1.example")") << "another location is not the extension's to choose";
    lower();

    VPNEntries::shared().clearFailed(2);
    StartMarks::noteAppStart();
    EXPECT_FALSE(raise());
    EXPECT_EQ(setting("hostname"), R"("n1.example")") << "the application knows why it tries that one";
    lower();

    auto block = *VPNEntries::shared().current();
    block.relayForced = true;
    VPNEntries::shared().save(block);
    EXPECT_FALSE(raise());
    EXPECT_EQ(setting("hostname"), R"("n1.example")") << "no other can be reached directly";
}

TEST_F(TunnelStartTest, AStartOnDemandLeavesAnAddressThatKeepsDroppingAndRemembersTheOneThatHolds)
{
    storeEntries();
    TunnelConfigFile::write(entryLink(1));
    const auto addressOfARun = [this](Seconds length) {
        EXPECT_FALSE(raise());
        world.advance(length);
        lower();
        return setting("addresses");
    };
    const QString configured = R"(["198.51.100.1:443"])";
    const QString other = R"(["[2001:db8::1]:443"])";
    EXPECT_EQ(addressOfARun(5s), configured);
    EXPECT_EQ(addressOfARun(5s), configured);
    EXPECT_EQ(addressOfARun(31s), other);
    world.advance(1h);
    EXPECT_EQ(addressOfARun(5s), other);
    StartMarks::noteAppStart();
    EXPECT_EQ(addressOfARun(5s), configured);
    EXPECT_EQ(addressOfARun(5s), configured);
}

TEST_F(TunnelStartTest, AnElapsedServiceChannelIsRefusedOrHandedOver)
{
    const auto elapse = [] {
        TunnelConfigFile::write(channel);
        ServiceChannelMarks::update([](auto &marks) { marks = {true, Clock::shared().now() - 301}; });
    };
    elapse();
    EXPECT_EQ(raise().value().code, -2);
    EXPECT_EQ(ZuriruFailRecord::last()->stage, "start_service_expired");
    EXPECT_FALSE(TunnelConfigFile::read());
    EXPECT_TRUE(reported({{"action", "refuse"}, {"elapsedSec", 301}}));

    elapse();
    cachePersonalConfig(own);
    EXPECT_FALSE(raise());
    EXPECT_EQ(setting("hostname"), R"("own.example")");
    EXPECT_FALSE(isServiceChannelUp());
    EXPECT_TRUE(reported({{"action", "swap"}, {"elapsedSec", 301}}));
}

TEST_F(TunnelStartTest, ARejectedDocumentIsFollowedByTheProfileOnceAndBlamesNoNode)
{
    answerAsks(replacement());
    storeEntries();
    TunnelConfigFile::write(entryLink(1));
    host.settings.configuration["config"] = entryLink(3);
    engine.failures = {rejection, rejection, rejection};
    EXPECT_EQ(raise().value().text, "bad document");
    EXPECT_EQ(engine.documents.size(), 2);
    EXPECT_EQ(ZuriruFailRecord::last()->reason, "config_unparsed");
    EXPECT_TRUE(VPNEntries::shared().recentlyFailedAt().isEmpty());

    PendingAssignment::store(entryLink(2), "poll");
    EXPECT_FALSE(raise());
    EXPECT_EQ(setting("hostname") + setting("password"), R"("n3.example""entry-secret")");
    EXPECT_EQ(AppliedNode::host(), "n3.example");
    EXPECT_EQ(ZuriruEntryRecord::startedEntryId(), 3);
    EXPECT_EQ(PendingAssignment::stored()->failures, 1);
    lower();

    host.settings.configuration["config"] = "no configuration";
    engine.failures = {rejection};
    EXPECT_EQ(raise().value().text, "bad document");
}

TEST_F(TunnelStartTest, AnEntrysDocumentInTheProfileGetsItsCredentialsAtAStartAndAtTheFallback)
{
    storeEntries();
    ProfileDocument(*TrustZuriruConfig::parse(entryLink(3)), 3).storeIn(host.settings.configuration);
    engine.failures = {rejection};
    for (int start = 0; start < 2; ++start) {
        ASSERT_FALSE(raise());
        EXPECT_EQ(setting("hostname") + setting("username") + setting("password"),
                  R"("n3.example""user""entry-secret")");
        lower();
        TunnelConfigFile::remove();
    }

    ProfileDocument(*TrustZuriruConfig::parse(own), {}).storeIn(host.settings.configuration);
    ASSERT_FALSE(raise());
    EXPECT_EQ(setting("password"), R"("hunter2")");
}

TEST_F(TunnelStartTest, TheEngineFindsTheDocumentOfItsStartInTheProfileAsLongAsThatLasts)
{
    const QMap<QString, QString> saved = host.settings.configuration = {{"protocol", "any"}, {"config", assigned}};
    const auto fromAnotherThread = [this] {
        QMap<QString, QString> read;
        std::thread([&] { read = engine.listener->profileConfiguration(); }).join();
        return read;
    };
    engine.failures = {rejection};
    ASSERT_FALSE(raise());
    ASSERT_EQ(engine.documents.size(), 2);
    for (const int start : {0, 1})
        EXPECT_EQ(engine.profiles[start],
                  (QMap<QString, QString>{{"protocol", "any"}, {"config", engine.documents[start]}}));
    EXPECT_EQ(fromAnotherThread(), engine.profiles.last());
    EXPECT_EQ(host.settings.configuration, saved);
    lower();
    EXPECT_EQ(fromAnotherThread(), saved);

    engine.failures = {refusal};
    EXPECT_TRUE(raise());
    EXPECT_EQ(fromAnotherThread(), saved);
}

TEST_F(TunnelStartTest, TheEnginesNetworkSettingsAreKeptWithoutTheNodesAddress)
{
    ASSERT_FALSE(raise());
    const auto keptOf = [this](const std::optional<NetworkSettings> &settings) {
        engine.listener->announced(settings);
        settle();
        return host.networkSettings;
    };
    const NetworkSettings given{"192.0.2.1", {{"10.0.0.2/32"}}, {{"fd00::2/128"}}, {"10.0.0.1"}, "proxy:80", 1400, 60};
    auto rewritten = given;
    rewritten.remoteAddress = "127.0.0.1";
    EXPECT_EQ(keptOf(given), rewritten);
    EXPECT_EQ(keptOf({}), std::nullopt);
    host.settings.configuration["protocol"] = "xray";
    EXPECT_EQ(keptOf(given), given);
}

TEST_F(TunnelStartTest, ALockedKeychainIsNotTheEntrysFault)
{
    storeEntries();
    TunnelConfigFile::write(entryLink(1));
    PendingAssignment::store(entryLink(2), "poll");
    world.keychain.locked = true;
    EXPECT_EQ(raise().value().code, ProviderError::keychainLocked);
    EXPECT_EQ(PendingAssignment::stored()->failures, 0);
    TunnelConfigFile::remove();
    ProfileDocument(*TrustZuriruConfig::parse(entryLink(1)), 1).storeIn(host.settings.configuration);
    EXPECT_EQ(raise().value().code, ProviderError::keychainLocked);
    EXPECT_TRUE(engine.documents.isEmpty());
    EXPECT_TRUE(VPNEntries::shared().recentlyFailedAt().isEmpty());

    TunnelConfigFile::write("tt://192.0.2.1:443?sni=open.example");
    EXPECT_FALSE(raise()) << "a source that needs no credentials";
}

TEST_F(TunnelStartTest, WaitsForThePersonsPermissionToReadTheKeychainAndEndsForGoodWithoutIt)
{
    storeEntries();
    TunnelConfigFile::write(entryLink(1));
    auto &keychain = world.keychain;
    keychain.withholds = keychain.ignoresQuestions = true;
    const auto starting = start(provider.start({}));
    world.advance(5min);
    EXPECT_FALSE(starting.isDone());
    EXPECT_TRUE(StartMarks::hasWaitedForKeychain(0s));
    keychain.remembers = false;
    keychain.answer();
    await(starting);
    EXPECT_TRUE(StartMarks::hasWaitedForKeychain(1s));
    world.advance(1s);
    EXPECT_FALSE(StartMarks::hasWaitedForKeychain(1s));
    EXPECT_EQ(keychain.timesAsked, 1);
    lower();

    keychain.withholds = keychain.refuses = true;
    keychain.ignoresQuestions = false;
    EXPECT_TRUE(raise().value().isFinal);
    EXPECT_EQ(keychain.timesAsked, 2);
}

TEST_F(TunnelStartTest, TheProfileIsNoWayBackOntoTheServiceChannel)
{
    host.settings.configuration["config"] = channel;
    engine.failures = {rejection};
    EXPECT_EQ(raise().value_or(VPNError()).text, "bad document");

    TunnelConfigFile::remove();
    EXPECT_TRUE(raise());
    EXPECT_EQ(engine.documents.size(), 1);

    // The application has passed the gate, though it could not write the file.
    StartMarks::noteAppStart();
    EXPECT_FALSE(raise());
    EXPECT_EQ(setting("hostname"), R"("channel.example")");
}

TEST_F(TunnelStartTest, WhatWasWrittenLastIsRaisedThoughTheClockRanAheadBefore)
{
    TunnelConfigFile::noteWrittenByApp();
    world.clock.jump(-1h);
    PendingAssignment::store(assigned, "poll");
    ASSERT_FALSE(raise());
    EXPECT_EQ(setting("hostname"), R"("assigned.example")");
    lower();

    PendingAssignment::store(assigned, "poll");
    world.clock.jump(-1h);
    TunnelConfigFile::noteWrittenByApp();
    ASSERT_FALSE(raise());
    EXPECT_EQ(setting("hostname"), R"("own.example")");
}

TEST_F(TunnelStartTest, AFailedNodeIsReplacedForTheNextStartWithinTheBudget)
{
    answerAsks(replacement());
    for (int attempt = 0; attempt < 2; ++attempt) {
        PendingAssignment::drop();
        engine.failures = {refusal};
        EXPECT_EQ(raise().value().code, refusal.code);
        ASSERT_TRUE(waitUntil([] { return PendingAssignment::stored().has_value(); }));
    }
    EXPECT_FALSE(ClientPolicy::takeReplacementAsk({}));
    EXPECT_FALSE(raise());
    EXPECT_EQ(setting("hostname"), R"("assigned.example")");
}

TEST_F(TunnelStartTest, ClassifiesAFailureByTheEnginesWords)
{
    const std::pair<const char *, const char *> cases[] = {
        {"Certificate check: Timeout", "tcp_timeout tcp"},
        {"Connection refused", "tcp_refused tcp"},
        {"TLS handshake failed", "tls_fail tls"},
        {"Can't resolve", "dns_fail dns"},
        {"HTTP 403", "auth_reject handshake"},
        {"Bad handshake", "handshake_reject handshake"},
        {"Connection lost", "network_lost tcp"},
        {"Cancelled", "cancelled_by_user zuriru"},
        {"No device", "zuriru_start_fail zuriru"},
    };
    for (const auto &[text, named] : cases) {
        engine.failures = {{EnginePlugin::errorDomain, 7, text}};
        EXPECT_TRUE(raise());
        const auto record = ZuriruFailRecord::last().value();
        EXPECT_EQ(record.reason + " " + record.stage, named);
        EXPECT_EQ(record.text, EnginePlugin::errorDomain + QString(" 7: ") + text);
    }
}

TEST_F(TunnelStartTest, AStopDuringTheStartIsNoFailure)
{
    storeEntries();
    TunnelConfigFile::write(entryLink(1));
    engine.holdsStarts = true;
    const auto starting = start(provider.start({}));
    settle();
    starting.cancel();
    EXPECT_THROW(await(starting), TaskCancelled);
    lower();
    EXPECT_FALSE(engine.isRunning);
    EXPECT_FALSE(ZuriruFailRecord::last());
    EXPECT_TRUE(VPNEntries::shared().recentlyFailedAt().isEmpty());
    EXPECT_EQ(lastCleanStopReason(), "1");
}

TEST_F(TunnelStartTest, TheEngineTalksAtDebugLevelUntilItHasNamedItsAddress)
{
    engine.holdsStarts = true;
    const auto starting = start(provider.start({}));
    settle();
    EXPECT_EQ(setting("loglevel"), R"("debug")");
    for (const auto *address : {"name.example:443", "192.0.2.1:443", "192.0.2.2:443"})
        engine.listener->logged(LogLevel::debug, QString("Selected endpoint: (%1)").arg(address));
    engine.listener->started({});
    await(starting);
    EXPECT_EQ(ZuriruEntryRecord::lastEntry(), SelectedEntry{"192.0.2.1:443"});
    EXPECT_EQ(engine.levels, QList{LogLevel::info});
    lower();

    engine.holdsStarts = false;
    ASSERT_FALSE(raise());
    EXPECT_FALSE(ZuriruEntryRecord::lastEntry());
    EXPECT_EQ(engine.levels.size(), 2) << "also when it never names one";
}

TEST_F(TunnelStartTest, ReadsTheLineThatNamesTheAddress)
{
    const std::pair<const char *, std::optional<SelectedEntry>> cases[] = {
        {"x Selected endpoint: h2://n1.example (192.0.2.1:443) (25 ms)", {{"192.0.2.1:443", 25, "n1.example"}}},
        {"Selected endpoint: h2://a b ([2001:db8::1]:443) (1 ms) (2 ms)", {{"[2001:db8::1]:443", 2}}},
        {"Selected endpoint: (2001:db8::1:443) (soon ms)", {{"2001:db8::1:443"}}},
        {"Selected endpoint: (192.0.2.1:0)", std::nullopt},
        {"Selected endpoint: (192.0.2.1:443", std::nullopt},
        {"Trying (192.0.2.1:443)", std::nullopt},
    };
    for (const auto &[line, entry] : cases)
        EXPECT_EQ(EndpointCapture::parseSelectedEndpoint(line), entry) << line;
}

TEST_F(TunnelStartTest, TheLogIsSetAsideWhenItGrowsTooLarge)
{
    Files::replace(*ZuriruLogFiles::previous(), "older");
    Files::replace(*ZuriruLogFiles::current(), QByteArray(512 * 1024, 'x'));
    ASSERT_FALSE(raise());
    EXPECT_TRUE(Files::read(*ZuriruLogFiles::previous())
                    ->endsWith("x[2023-11-14T22:13:20Z] PacketZuriruProvider: startZuriru called\n"));
    EXPECT_TRUE(Files::read(*ZuriruLogFiles::current())->contains("tunnel started successfully"));
}
