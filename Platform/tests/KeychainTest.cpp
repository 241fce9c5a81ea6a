#include "Platform/keychain/Keychain.h"

#include "Platform/files/Files.h"
#include "Platform/tasks/Timing.h"
#include "Platform/testing/EmptyBus.h"
#include "Platform/testing/OtherProcess.h"
#include "Platform/testing/SecretSession.h"
#include "Platform/testing/TestWorld.h"

#include <gtest/gtest.h>

namespace {

const KeychainItem token{"service", "token", "group"};

/// The work of one program, with the keychain that the desktop gives it.
std::function<void()> program(const std::function<void(Keychain &)> &work)
{
    return [work] {
        World world;
        work(Keychain::shared());
    };
}

bool run(const std::function<void(Keychain &)> &work)
{
    return OtherProcess(program(work)).join();
}

} // namespace

TEST(KeychainTest, KeepsSecretsApartByServiceAccountAndGroup)
{
    SecretSession session;
    EXPECT_TRUE(run([](Keychain &keychain) {
        const QByteArray secret("\0not text\xff", 10);
        EXPECT_EQ(keychain.read(token).status, KeychainStatus::NotFound);
        EXPECT_EQ(keychain.add(token, secret), KeychainStatus::Done);
        EXPECT_EQ(keychain.add(token, "other"), KeychainStatus::AlreadyExists);
        for (const auto &other :
             {KeychainItem{"other", "token", "group"}, {"service", "other", "group"}, {"service", "token", ""}})
            EXPECT_EQ(keychain.read(other).status, KeychainStatus::NotFound);
    }));
    EXPECT_TRUE(run([](Keychain &keychain) {
        EXPECT_EQ(keychain.read(token).secret, QByteArray("\0not text\xff", 10));
        EXPECT_EQ(keychain.save(token, "new"), KeychainStatus::Done);
    }));
    EXPECT_TRUE(run([](Keychain &keychain) {
        EXPECT_EQ(keychain.read(token).secret, "new");
        EXPECT_EQ(keychain.remove(token), KeychainStatus::Done);
        EXPECT_EQ(keychain.remove(token), KeychainStatus::NotFound);
        EXPECT_EQ(keychain.read(token).status, KeychainStatus::NotFound);
    }));
}

TEST(KeychainTest, ShowsTwoProgramsTheSameSecrets)
{
    SecretSession session;
    const auto work = [](const QByteArray &own, const QByteArray &other) {
        return program([=](Keychain &keychain) {
            // Both add the same items at the same time: one of the two wins, and both see who.
            QByteArray winners;
            for (int i = 0; i < 8; ++i) {
                const KeychainItem item{"service", QString::number(i), "group"};
                const auto status = keychain.add(item, own);
                const auto winner = keychain.read(item).secret;
                EXPECT_EQ(status, winner == own ? KeychainStatus::Done : KeychainStatus::AlreadyExists);
                winners += winner;
            }
            // What the other writes later shows too, although there was nothing at first.
            EXPECT_EQ(keychain.save({"service", own, "group"}, winners), KeychainStatus::Done);
            const KeychainItem theirs{"service", other, "group"};
            EXPECT_TRUE(waitUntil([&] { return keychain.read(theirs).status == KeychainStatus::Done; }));
            EXPECT_EQ(keychain.read(theirs).secret, winners);
        });
    };
    OtherProcess first(work("a", "b"));
    OtherProcess second(work("b", "a"));
    EXPECT_TRUE(first.join());
    EXPECT_TRUE(second.join());
}

TEST(KeychainTest, IsUnavailableAtOnceWhenLockedOrGone)
{
    using Call = KeychainStatus (*)(Keychain &);
    const Call calls[] = {
        [](Keychain &keychain) { return keychain.read(token).status; },
        [](Keychain &keychain) { return keychain.add({"service", "new", "group"}, "secret"); },
        [](Keychain &keychain) { return keychain.save(token, "other"); },
        [](Keychain &keychain) { return keychain.remove({"service", "other", "group"}); },
        // There is no display to ask the person on.
        [](Keychain &keychain) { return await(keychain.unlock()); },
    };
    const auto isUnavailable = [](Keychain &keychain, Call call) {
        const QDeadlineTimer limit(1500);
        EXPECT_EQ(call(keychain), KeychainStatus::Unavailable);
        EXPECT_FALSE(limit.hasExpired());
    };

    SecretSession session;
    EXPECT_TRUE(run([](Keychain &keychain) { keychain.save(token, "secret"); }));
    session.lock();
    for (const auto call : calls)
        EXPECT_TRUE(run([&](Keychain &keychain) { isUnavailable(keychain, call); }));

    const QTemporaryDir folder;
    const auto hasAsked = folder.filePath("asked");
    const auto bus = qEnvironmentVariable("DBUS_SESSION_BUS_ADDRESS").section('=', 1).section(',', 0, 0);
    OtherProcess outlivesTheService(program([&](Keychain &keychain) {
        isUnavailable(keychain, calls[0]);
        Files::replace(hasAsked, {});
        EXPECT_TRUE(waitUntil([&] { return !QFile::exists(bus); }));
        await(sleep(1.1s));
        isUnavailable(keychain, calls[0]);
    }));
    EXPECT_TRUE(waitUntil([&] { return QFile::exists(hasAsked); }));
    session.end();
    EXPECT_TRUE(outlivesTheService.join());
}

TEST(KeychainTest, TellsNoneFromALockedOne)
{
    const EmptyBus bus;
    qputenv("DBUS_SESSION_BUS_ADDRESS", bus.address().toUtf8());
    EXPECT_TRUE(run([](Keychain &keychain) {
        EXPECT_EQ(await(keychain.unlock()), KeychainStatus::Missing);
        EXPECT_EQ(keychain.read(token).status, KeychainStatus::Unavailable);
    }));
}
