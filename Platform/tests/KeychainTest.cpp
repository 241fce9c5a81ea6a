#include "Platform/keychain/Keychain.h"

#include "Platform/files/Files.h"
#include "Platform/keychain/KeyringQuestion.h"
#include "Platform/tasks/Timing.h"
#include "Platform/testing/EmptyBus.h"
#include "Platform/testing/FullDisk.h"
#include "Platform/testing/OtherProcess.h"
#include "Platform/testing/SecretSession.h"
#include "Platform/testing/TestWorld.h"

#include <gtest/gtest.h>

#include <QtDBus>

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

/// A keyring of the desktop, which asks the person before it opens.
class SecretService : public QDBusVirtualObject {
public:
    /// The person answers at once if it is known what; "asked" tells what they were asked.
    SecretService(QDBusConnection bus, QString keyring, std::optional<QStringList> wallets = {})
        : bus_(std::move(bus)), keyring_(std::move(keyring)), wallets_(std::move(wallets))
    {
        bus_.registerVirtualObject("/", this, QDBusConnection::SubPath);
        bus_.registerService(name);
    }
    ~SecretService() override { bus_.unregisterService(name); }

    /// The service names this keyring, but has no object for it.
    static constexpr auto unserved = "/unserved";
    /// The one of `wallets` that another program has opened. KDE's keyring gives programs the first.
    QString openWallet;
    std::optional<bool> isDeclined;
    QString asked;

    QString introspect(const QString &) const override { return {}; }
    bool handleMessage(const QDBusMessage &call, const QDBusConnection &) override
    {
        const auto argument = call.arguments().value(0);
        const auto reply = [&](const QVariantList &values = {}) { return bus_.send(call.createReply(values)); };
        const auto path = [](const QString &path) { return QVariant::fromValue(QDBusObjectPath(path)); };
        if (call.member() == "ReadAlias")
            return reply({path(keyring_)});
        if (call.member() == "Get" && keyring_ == unserved)
            return bus_.send(call.createErrorReply(QDBusError::UnknownMethod, {}));
        if (call.member() == "wallets" && wallets_)
            return reply({*wallets_});
        if (call.member() == "networkWallet" && wallets_)
            return reply({wallets_->value(0)});
        if (call.member() == "isOpen" && wallets_)
            return reply({argument == openWallet});
        if (call.member() == "Unlock") {
            wanted_ = "open " + qdbus_cast<QList<QDBusObjectPath>>(argument).value(0).path();
            return reply({QVariant::fromValue(QList<QDBusObjectPath>()), path("/question")});
        }
        if (call.member() == "CreateCollection") {
            wanted_ = "make " + qdbus_cast<QVariantMap>(argument)["org.freedesktop.Secret.Collection.Label"].toString();
            return reply({path("/"), path("/question")});
        }
        if (call.member() == "Dismiss")
            asked += " and dismissed";
        if (call.member() != "Prompt")
            return false;
        asked = wanted_ + " above " + argument.toString();
        reply();
        if (isDeclined) {
            // KDE's has a list here where other keyrings name the one that was made.
            auto signal = QDBusMessage::createSignal("/question", "org.freedesktop.Secret.Prompt", "Completed");
            const QDBusVariant result(QVariant::fromValue(QList<QDBusObjectPath>()));
            bus_.send(signal << *isDeclined << QVariant::fromValue(result));
        }
        return true;
    }

private:
    static constexpr auto name = "org.freedesktop.secrets";
    QDBusConnection bus_;
    QString keyring_;
    std::optional<QStringList> wallets_;
    QString wanted_;
};

/// KDE's keyring, which serves programs only once somebody has called it by its own name.
class SleepingWallet : public QDBusVirtualObject {
public:
    explicit SleepingWallet(EmptyBus &bus) : bus_(bus)
    {
        auto line = bus_.join();
        line.registerVirtualObject("/modules/kwalletd5", this);
        line.registerService("org.kde.kwalletd5");
    }

    QString introspect(const QString &) const override { return {}; }
    bool handleMessage(const QDBusMessage &call, const QDBusConnection &line) override
    {
        service_.emplace(bus_.join(), "/kdewallet").isDeclined = false;
        return line.send(call.createReply(true));
    }

private:
    EmptyBus &bus_;
    std::optional<SecretService> service_;
};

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
    // There is no display to ask the person on.
    EXPECT_EQ(await(openKeyring(session.bus(), {})), KeychainStatus::Declined);

    const QTemporaryDir folder;
    const auto hasAsked = folder.filePath("asked");
    const auto bus = qEnvironmentVariable("DBUS_SESSION_BUS_ADDRESS").section('=', 1).section(',', 0, 0);
    OtherProcess outlivesTheService(program([&](Keychain &keychain) {
        isUnavailable(keychain, calls[0]);
        Files::replace(hasAsked, {});
        // An event loop could wait for ever for the end of the session's processes, of which only their parent hears.
        while (QFile::exists(bus))
            QThread::msleep(10);
        QThread::msleep(1100);
        isUnavailable(keychain, calls[0]);
    }));
    EXPECT_TRUE(waitUntil([&] { return QFile::exists(hasAsked); }));
    session.end();
    EXPECT_TRUE(outlivesTheService.join());
}

TEST(KeychainTest, OneThatClosesItselfTakesNothingAndHidesNothing)
{
    SecretSession session;
    const QTemporaryDir folder;
    const auto isKnown = folder.filePath("known"), isRefused = folder.filePath("refused");
    const auto isRefusedToo = [](Keychain &keychain) {
        EXPECT_EQ(keychain.save(token, "new"), KeychainStatus::Unavailable);
    };
    OtherProcess knowsTheSecret(program([&](Keychain &keychain) {
        EXPECT_EQ(keychain.save(token, "old"), KeychainStatus::Done);
        Files::replace(isKnown, {});
        EXPECT_TRUE(waitUntil([&] { return QFile::exists(isRefused); }));
        EXPECT_EQ(keychain.read(token).secret, "old");
        isRefusedToo(keychain);
        EXPECT_EQ(keychain.read(token).secret, "old");
    }));
    EXPECT_TRUE(waitUntil([&] { return QFile::exists(isKnown); }));
    session.lock();
    EXPECT_TRUE(run(isRefusedToo));
    Files::replace(isRefused, {});
    EXPECT_TRUE(knowsTheSecret.join());
}

TEST(KeychainTest, AFullDiskTakesNothingAndHidesNothing)
{
    SecretSession session;
    EXPECT_TRUE(run([&](Keychain &keychain) {
        EXPECT_EQ(keychain.save(token, "old"), KeychainStatus::Done);
        const FullDisk full(session.processId());
        EXPECT_EQ(keychain.save(token, "new"), KeychainStatus::Unavailable);
        EXPECT_EQ(keychain.read(token).secret, "old");
        EXPECT_EQ(keychain.add({"service", "other", "group"}, "new"), KeychainStatus::Unavailable);
        EXPECT_EQ(keychain.read(token).secret, "old");
        EXPECT_EQ(keychain.remove(token), KeychainStatus::Unavailable);
        EXPECT_EQ(keychain.read(token).status, KeychainStatus::NotFound);
    }));
    // Not in the other process: a fork has no thread for Qt's bus.
    const FullDisk full(session.processId());
    EXPECT_EQ(await(openKeyring(session.bus(), {})), KeychainStatus::Done);
}

TEST(KeychainTest, TellsNoneFromALockedOne)
{
    EmptyBus bus;
    EXPECT_EQ(await(openKeyring(bus.join(), {})), KeychainStatus::Missing);
    qputenv("DBUS_SESSION_BUS_ADDRESS", bus.address().toUtf8());
    EXPECT_TRUE(run([](Keychain &keychain) { EXPECT_EQ(keychain.read(token).status, KeychainStatus::Unavailable); }));
}

TEST(KeychainTest, WakesTheOneThatAnAutomaticLoginHasNotStartedUnlessItIsSwitchedOff)
{
    const TestWorld world;
    const QTemporaryDir wishes;
    qputenv("XDG_CONFIG_HOME", wishes.path().toUtf8());
    for (const bool isOn : {true, false}) {
        Files::replace(wishes.filePath("kwalletrc"), isOn ? "[Wallet]\nEnabled=true\n" : "[Wallet]\nEnabled=false\n");
        EmptyBus bus;
        const SleepingWallet wallet(bus);
        EXPECT_EQ(await(openKeyring(bus.join(), {})), isOn ? KeychainStatus::Done : KeychainStatus::Missing);
    }
}

TEST(KeychainTest, AWalletOpensUnaskedOnlyIfItIsTheOneThatProgramsGet)
{
    const TestWorld world;
    EmptyBus bus;
    const struct {
        std::optional<QStringList> wallets;
        bool opensUnasked;
    } cases[]{{QStringList("kdewallet"), true}, {QStringList{"own", "kdewallet"}, false}, {{}, false}};
    for (const auto &[wallets, opens] : cases) {
        SecretService service(bus.join(), "/wallet", wallets);
        service.openWallet = "kdewallet";
        EXPECT_EQ(await(opensUnasked(bus.join())), opens);
    }
    EXPECT_FALSE(await(opensUnasked(bus.join()))) << "there is none";
}

TEST(KeychainTest, OpensOrMakesWhatTheNextLoginOpensToo)
{
    const TestWorld world;
    EmptyBus bus;
    const struct {
        QString keyring;
        std::optional<QStringList> wallets;
        bool isDeclined;
        KeychainStatus status;
        QString asked;
    } cases[]{
        {"/login", {}, false, KeychainStatus::Done, "open /login above 42"},
        {"/login", {}, true, KeychainStatus::Declined, "open /login above 42"},
        {SecretService::unserved, {}, false, KeychainStatus::AfterLogin, ""},
        {"/", {}, false, KeychainStatus::Done, "make Login above 42"},
        {"/", QStringList(), false, KeychainStatus::Done, "make kdewallet above 42"},
        {"/", QStringList(), true, KeychainStatus::Declined, "make kdewallet above 42"},
        {"/", QStringList("kdewallet"), false, KeychainStatus::AfterLogin, ""},
    };
    for (const auto &[keyring, wallets, isDeclined, status, asked] : cases) {
        SecretService service(bus.join(), keyring, wallets);
        service.isDeclined = isDeclined;
        EXPECT_EQ(await(openKeyring(bus.join(), "42")), status);
        EXPECT_EQ(service.asked, asked);
    }
}

TEST(KeychainTest, AQuestionEndsWithItsServiceAndIsTakenBackOnlyIfItMakesAKeyring)
{
    const TestWorld world;
    EmptyBus bus;
    for (const auto &keyring : {"/", "/login"}) {
        std::optional<SecretService> service(std::in_place, bus.join(), keyring);
        const auto ask = [&] {
            service->asked.clear();
            const auto answer = start(openKeyring(bus.join(), {}));
            EXPECT_TRUE(waitUntil([&] { return !service->asked.isEmpty(); }));
            return answer;
        };
        ask().cancel();
        const QDeadlineTimer limit(500);
        EXPECT_TRUE(waitUntil([&] { return limit.hasExpired() || service->asked.endsWith("dismissed"); }));
        EXPECT_EQ(service->asked.endsWith("dismissed"), keyring == QString("/")) << "GNOME's would crash";

        const auto answer = ask();
        service.reset();
        EXPECT_EQ(await(answer), KeychainStatus::Unavailable) << "the person hasn't said no";
    }
}

TEST(KeychainTest, AllWhoWaitShareOneQuestion)
{
    TestWorld world;
    world.keychain.locked = world.keychain.ignoresQuestions = true;
    const auto ask = [&] { return start(world.keychain.open({token}, Keychain::Asker::person)); };
    const auto first = ask(), second = ask();
    world.advance(1s);
    first.cancel();
    settle();
    EXPECT_TRUE(world.keychain.isAsking);
    second.cancel();
    settle();
    EXPECT_FALSE(world.keychain.isAsking);
    EXPECT_EQ(world.keychain.timesAsked, 1);

    world.keychain.ignoresQuestions = false;
    EXPECT_EQ(await(ask()), KeychainStatus::Done);
}
