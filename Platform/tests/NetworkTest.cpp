#include "Platform/network/Address.h"
#include "Platform/network/SystemNetwork.h"
#include "Platform/testing/TestWorld.h"

#include <gtest/gtest.h>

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

    EXPECT_EQ(await(network.resolve("127.0.0.1")), QList{QHostAddress(QHostAddress::LocalHost)});
    EXPECT_THROW(await(network.resolve("no-such-name.invalid")), ConnectionError);
}
