#include "Platform/network/Address.h"
#include "Platform/network/SystemNetwork.h"
#include "Platform/testing/EmptyBus.h"
#include "Platform/testing/TestWorld.h"

#include <gtest/gtest.h>

#include <QtDBus>

namespace {

class NetworkManager : public QDBusVirtualObject {
public:
    explicit NetworkManager(const QDBusConnection &bus) : bus_(bus)
    {
        bus_.registerVirtualObject(path, this);
        bus_.registerService("org.freedesktop.NetworkManager");
    }
    void turn(uint now)
    {
        metered_ = now;
        bus_.send(QDBusMessage::createSignal(path, "org.freedesktop.DBus.Properties", "PropertiesChanged"));
    }

private:
    static constexpr auto path = "/org/freedesktop/NetworkManager";

    QString introspect(const QString &) const override { return {}; }
    bool handleMessage(const QDBusMessage &call, const QDBusConnection &) override
    {
        if (metered_)
            bus_.send(call.createReply(QVariant::fromValue(QDBusVariant(*metered_))));
        return true;
    }

    QDBusConnection bus_;
    /// Until it has a value, this one hangs.
    std::optional<uint> metered_;
};

} // namespace

TEST(NetworkTest, OnlyPlainLiteralsAreAddresses)
{
    EXPECT_EQ(parseAddress("192.0.2.1"), QHostAddress("192.0.2.1"));
    EXPECT_EQ(parseAddress("2001:db8::1"), QHostAddress("2001:db8::1"));
    EXPECT_TRUE(parseIPv4("::1").isNull());
    EXPECT_TRUE(parseIPv6("192.0.2.1").isNull());
    for (const auto &text : QStringList{"", "127.1", "0x7f000001", "1.2.3.4 ", "1.2.3.04", "[::1]", "fe80::1%lo",
                                        "localhost", QString("1.2.3.4") + QChar::Null + "x"})
        EXPECT_TRUE(parseAddress(text).isNull()) << text.toStdString();
}

TEST(NetworkTest, KnowsTheMachinesInterfacesAndNames)
{
    const TestWorld world;
    SystemNetwork network;
    const auto all = network.interfaces();
    const auto loopback = std::ranges::find(all, QString("lo"), &NetworkInterface::name);
    ASSERT_NE(loopback, all.end());
    EXPECT_EQ(loopback->type, NetworkInterface::Type::Loopback);
    EXPECT_TRUE(loopback->isActive && !loopback->isTunnel);
    EXPECT_TRUE(loopback->addresses.contains(QHostAddress(QHostAddress::LocalHost)));
    EXPECT_FALSE(network.path->interfaces.contains({"lo", NetworkInterface::Type::Loopback}));
    EXPECT_TRUE(!network.path->isSatisfied() || network.sources.get() != QList<QHostAddress>(2));
}

TEST(NetworkTest, HearsThatTrafficCostsMoneyEvenFromAManagerThatHung)
{
    const TestWorld world;
    EmptyBus bus;
    NetworkManager manager(bus.join());
    std::optional<bool> isMetered;
    const MeteredWatch watch([&](bool now) { isMetered = now; }, bus.join());
    settle();
    EXPECT_EQ(isMetered, std::nullopt);
    const std::pair<uint, bool> answers[] = {{1, true}, {2, false}, {3, true}, {4, false}};
    for (const auto &[answer, expected] : answers) {
        manager.turn(answer);
        EXPECT_TRUE(waitUntil([&] { return isMetered == expected; })) << answer;
    }
}

TEST(NetworkTest, ProgramsThatATestStartsFindNoOtherMachine)
{
    const TestWorld world;
    SystemNetwork network;
    for (const auto *host : {"localhost", "node.localhost", "127.0.0.2", "::1"})
        EXPECT_TRUE(await(network.resolve(host)).first().isLoopback()) << host;
    for (const auto *host : {"192.0.2.1", "2001:db8::1", "localhost.invalid"})
        EXPECT_THROW(await(network.resolve(host)), ConnectionError) << host;

    // Otherwise a literal address is its own, and asks nobody.
    qunsetenv(SystemNetwork::loopbackOnly);
    const auto literal = start(network.resolve("192.0.2.1"));
    settle();
    qputenv(SystemNetwork::loopbackOnly, "1");
    ASSERT_TRUE(literal.isDone());
    EXPECT_EQ(literal.result(), QList{QHostAddress("192.0.2.1")});
}

TEST(NetworkTest, TellsPublicAddressesFromReservedOnes)
{
    for (const char *address : {"1.1.1.1", "223.255.255.255", "172.32.0.1", "2606:4700::1", "::ffff:1.1.1.1",
                                "64:ff9b::101:101", "::1.1.1.1"})
        EXPECT_TRUE(isPublicAddress(address)) << address;
    for (const char *address : {"0.0.0.0",
                                "10.1.1.1",
                                "100.64.0.1",
                                "127.0.0.1",
                                "169.254.1.1",
                                "172.16.0.1",
                                "192.0.0.1",
                                "192.168.1.1",
                                "198.18.0.1",
                                "203.0.113.1",
                                "224.0.0.1",
                                "255.255.255.255",
                                "::",
                                "::1",
                                "::ffff:10.0.0.1",
                                "fe80::1",
                                "fc00::1",
                                "2001:db8::1",
                                "2002:101:101::1",
                                "2001::1",
                                "64:ff9b::a00:1",
                                "a.example",
                                "127.1",
                                ""})
        EXPECT_FALSE(isPublicAddress(address)) << address;
}
