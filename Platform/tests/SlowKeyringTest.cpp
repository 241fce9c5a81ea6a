// In a file of its own, since no process can be forked from one in which GLib has run.

#include "Platform/keychain/DesktopKeychain.h"
#include "Platform/testing/EmptyBus.h"
#include "Platform/testing/SecretSession.h"
#include "Platform/testing/TestWorld.h"

#include <csignal>
#include <gtest/gtest.h>

#include <QtDBus>

namespace {

// The members stand in the order in which the Secret Service's structure carries them on the bus.
struct Secret {
    QDBusObjectPath session;
    QByteArray parameters, value;
    QString type;
};
using Secrets = QMap<QDBusObjectPath, Secret>;

// Writes the fields as one structure. Their order is the wire format, so it must not change.
QDBusArgument &operator<<(QDBusArgument &out, const Secret &secret)
{
    out.beginStructure();
    out << secret.session << secret.parameters << secret.value << secret.type;
    out.endStructure();
    return out;
}
// Registering the type takes operators for both directions, but handleMessage never reads a Secret
// from a call, so this one takes nothing out.
const QDBusArgument &operator>>(const QDBusArgument &in, Secret &)
{
    return in;
}

/// An open keyring with one secret, which a connection may read only once the person has allowed that, as KeePassXC has
/// it.
class GuardedKeyring : public QDBusVirtualObject {
public:
    explicit GuardedKeyring(QDBusConnection bus) : bus_(std::move(bus))
    {
        // Both types must be known to Qt before a reply can carry them, hence before the name is
        // taken.
        qDBusRegisterMetaType<Secret>();
        qDBusRegisterMetaType<Secrets>();
        // With SubPath the calls to /item, /collection and /question arrive here too.
        bus_.registerVirtualObject("/", this, QDBusConnection::SubPath);
        bus_.registerService("org.freedesktop.secrets");
    }

    bool isAllowed = false;
    int timesAsked = 0;
    /// As after a new start.
    void forgetPermissions() { readers_.clear(); }

    QString introspect(const QString &) const override { return {}; }
    bool handleMessage(const QDBusMessage &call, const QDBusConnection &) override
    {
        const QDBusObjectPath none("/"), item("/item"), question("/question");
        const auto reply = [&](const QVariantList &values) { return bus_.send(call.createReply(values)); };
        const auto paths = [](const QList<QDBusObjectPath> &paths) { return QVariant::fromValue(paths); };
        // The sender's name on the bus stands for the connection, so a program that connects anew
        // has no permission yet.
        const bool mayRead = readers_.contains(call.service());
        if (call.member() == "GetAll")
            return reply({QVariantMap{{"Locked", call.path() == item.path() && !mayRead}}});
        // Any algorithm but "plain" is refused, so the client has to fall back to that one.
        if (call.member() == "OpenSession" && call.arguments().value(0) != "plain")
            return bus_.send(call.createErrorReply(QDBusError::NotSupported, {}));
        if (call.member() == "OpenSession")
            return reply({QVariant::fromValue(QDBusVariant("")), QVariant::fromValue(none)});
        if (call.member() == "ReadAlias")
            return reply({QVariant::fromValue(QDBusObjectPath("/collection"))});
        if (call.member() == "SearchItems")
            return reply({paths({item})});
        // Without permission the reply is an empty map, not an error.
        if (call.member() == "GetSecrets")
            return reply(
                {QVariant::fromValue(mayRead ? Secrets{{item, {none, {}, "secret", "text/plain"}}} : Secrets())});
        // Either the item comes back unlocked with "/", which means that no prompt is needed, or
        // nothing does and the client must call Prompt on /question.
        if (call.member() == "Unlock")
            return reply({paths(mayRead ? QList{item} : QList<QDBusObjectPath>()),
                          QVariant::fromValue(mayRead ? none : question)});
        if (call.member() != "Prompt")
            return false;
        // Counts prompts, not calls to Unlock, which cost the person nothing.
        ++timesAsked;
        if (isAllowed)
            readers_ << call.service();
        reply({});
        auto signal = QDBusMessage::createSignal(question.path(), "org.freedesktop.Secret.Prompt", "Completed");
        // The first value says whether the prompt was dismissed, so it is the opposite of
        // isAllowed.
        return bus_.send(signal << !isAllowed << QVariant::fromValue(QDBusVariant(paths({item}))));
    }

private:
    QDBusConnection bus_;
    QStringList readers_;
};

} // namespace

TEST(SlowKeyring, IsWaitedForInTheBackgroundAndKnownFromThen)
{
    const SecretSession session;
    TestWorld world;
    const KeychainItem token{"service", "token", "group"}, other{"service", "other", "group"};
    // Saved by a keychain of its own, so the one under test below starts without knowing the
    // secret.
    EXPECT_EQ(DesktopKeychain().save(token, "secret"), KeychainStatus::Done);

    const auto signalKeyring = [&](int signal) { kill(pid_t(session.processId()), signal); };
    // A stopped process keeps its name on the bus but answers nothing, which is how a slow keyring
    // looks from outside.
    signalKeyring(SIGSTOP);
    DesktopKeychain keychain;
    EXPECT_EQ(keychain.read(token).status, KeychainStatus::Unavailable) << "the loop isn't held up for long";
    const auto needless = start(keychain.open({other}, Keychain::Asker::program));
    world.advance(5s);
    EXPECT_EQ(await(needless), KeychainStatus::Unavailable) << "nothing of ours lies there";
    const auto opening = start(keychain.open({token}, Keychain::Asker::service));
    // Three seconds of real time, in which the request for the token must neither give up nor
    // succeed.
    const QDeadlineTimer later(3000);
    EXPECT_TRUE(waitUntil([&] { return later.hasExpired(); }));
    EXPECT_FALSE(opening.isDone());
    signalKeyring(SIGCONT);
    EXPECT_EQ(await(opening), KeychainStatus::Done);
    EXPECT_EQ(keychain.read(token).secret, "secret");
    EXPECT_EQ(keychain.read(other).status, KeychainStatus::NotFound) << "it is asked again at once";

    // Stopped once more, so Done can only come from what the keychain remembers.
    signalKeyring(SIGSTOP);
    EXPECT_EQ(await(keychain.open({token}, Keychain::Asker::service)), KeychainStatus::Done) << "that is known";
    // A stopped process can't act on an ordinary request to end, so it is set going again before
    // the session is torn down.
    signalKeyring(SIGCONT);
}

TEST(SlowKeyring, OneThatGuardsItsSecretsAsksAProgramOnlyOnce)
{
    EmptyBus bus;
    // Set before the keychain exists, so that it finds this bus and not that of the desktop.
    qputenv("DBUS_SESSION_BUS_ADDRESS", bus.address().toUtf8());
    const TestWorld world;
    GuardedKeyring service(bus.join());
    DesktopKeychain keychain;
    const KeychainItem token{"service", "token", "group"}, other{"service", "other", "group"};
    const auto open = [&](const KeychainItem &item) { return await(keychain.open({item}, Keychain::Asker::service)); };

    // The first prompt is declined; the second, after isAllowed is set, is granted, which makes
    // the two counted below.
    EXPECT_EQ(open(token), KeychainStatus::Declined);
    EXPECT_TRUE(keychain.hasDeclined());
    service.isAllowed = true;
    EXPECT_EQ(open(token), KeychainStatus::Done);
    EXPECT_EQ(keychain.read(token).secret, "secret");
    EXPECT_EQ(service.timesAsked, 2);

    // The permission goes with the connection, which must outlast the error that this is.
    EXPECT_EQ(keychain.read(other).status, KeychainStatus::Unavailable);
    // Permission hangs on the connection, so Done without a third prompt proves that the same one
    // is still in use.
    EXPECT_EQ(open(other), KeychainStatus::Done);
    EXPECT_EQ(service.timesAsked, 2);

    // A write asks nothing, and costs nobody the secret that they know.
    service.forgetPermissions();
    QThread ownThread;
    // From here the keyring answers from a thread of its own, even while this one is held up
    // inside save.
    service.moveToThread(&ownThread);
    ownThread.start();
    EXPECT_EQ(keychain.save(token, "next"), KeychainStatus::Unavailable);
    EXPECT_EQ(keychain.read(token).secret, "secret");
    EXPECT_EQ(service.timesAsked, 2);
    // Opening, unlike writing, may ask, so this brings the third prompt.
    EXPECT_EQ(open(token), KeychainStatus::Done);
    EXPECT_EQ(service.timesAsked, 3);
    // The thread must have ended before its object is destroyed, as Qt aborts the program
    // otherwise.
    ownThread.quit();
    ownThread.wait();
}
