#include "Platform/identity/BrowserSignIn.h"
#include "Platform/testing/TestWorld.h"

#include <gtest/gtest.h>

#include <QTcpSocket>
#include <QUrlQuery>

#include <netinet/in.h>
#include <sys/fsuid.h>

namespace {

constexpr uid_t stranger = 12345;

/// A program of any user of this computer, which reaches 127.0.0.1 by a socket for IPv4 or IPv6.
class Visitor : public QTcpSocket {
public:
    explicit Visitor(const QString &address, uid_t user = getuid(), int family = AF_INET) : address_(address)
    {
        // A socket is that of the user for whom the thread acts.
        setfsuid(user);
        const int socket = ::socket(family, SOCK_STREAM | SOCK_CLOEXEC, 0);
        setfsuid(getuid());
        const quint16 port = qToBigEndian(quint16(address_.port()));
        const sockaddr_in plain{.sin_family = AF_INET, .sin_port = port, .sin_addr = {qToBigEndian(INADDR_LOOPBACK)}};
        const sockaddr_in6 mapped{.sin6_family = AF_INET6,
                                  .sin6_port = port,
                                  .sin6_addr = {{{0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0xff, 0xff, 127, 0, 0, 1}}}};
        const bool isConnected = family == AF_INET
            ? ::connect(socket, reinterpret_cast<const sockaddr *>(&plain), sizeof plain) == 0
            : ::connect(socket, reinterpret_cast<const sockaddr *>(&mapped), sizeof mapped) == 0;
        setSocketDescriptor(socket, isConnected ? ConnectedState : UnconnectedState);
    }

    void ask() { write("GET " + address_.toEncoded(QUrl::RemoveScheme | QUrl::RemoveAuthority) + " HTTP/1.1\r\n\r\n"); }
    /// What has come when the other side ends the connection.
    QByteArray answer()
    {
        waitUntil([this] { return state() == UnconnectedState; });
        return readAll();
    }

private:
    QUrl address_;
};

QByteArray answerTo(const QString &address, uid_t user = getuid(), int family = AF_INET)
{
    Visitor visitor(address, user, family);
    visitor.ask();
    return visitor.answer();
}

} // namespace

TEST(LoopbackPageTest, ABrowserGetsALinkInWhateverWayItAsks)
{
    TestWorld world;
    const QString link = "https://own.example/in?t=a%2Bb#top";
    ASSERT_TRUE(world.desktop.openPrivately(link));
    ASSERT_TRUE(world.desktop.openPrivately("https://other.example/"));
    const auto address = world.desktop.opened.first();
    EXPECT_FALSE(address.contains("own.example"));
    EXPECT_FALSE(world.desktop.openPrivately("file:///bin/sh"));

    // It connects beforehand and says nothing, wants an icon, and asks twice at once.
    const Visitor silent(address);
    Visitor first(address), second(address, getuid(), AF_INET6);
    EXPECT_TRUE(answerTo(QUrl(address).resolved(QUrl("/favicon.ico")).toString()).startsWith("HTTP/1.1 404 "));
    first.ask();
    second.ask();
    for (const auto &answer : {first.answer(), second.answer()})
        EXPECT_TRUE(answer.contains("\r\nLocation: " + link.toUtf8() + "\r\n")) << answer.toStdString();

    world.advance(299s);
    EXPECT_EQ(world.desktop.takeVisited(), QStringList({link, "https://other.example/"}));
    world.advance(1s);
    EXPECT_EQ(Visitor(address).state(), QTcpSocket::UnconnectedState);
}

TEST(LoopbackPageTest, AnotherUserOfTheComputerNeitherGetsNorGivesAnything)
{
    if (getuid() != 0)
        GTEST_SKIP() << "only root can act for another user";
    TestWorld world;
    const auto signIn = start(idTokenFromBrowser({"https://provider.example/auth", "https://provider.example/", "us"}));
    settle();
    const auto address = world.desktop.opened.value(0);
    for (const int family : {AF_INET, AF_INET6})
        EXPECT_EQ(answerTo(address, stranger, family), "");

    const QUrlQuery question(QUrl(world.desktop.takeVisited().value(0)));
    const auto refusal = question.queryItemValue("redirect_uri", QUrl::FullyDecoded)
        + "?error=access_denied&state=" + question.queryItemValue("state");
    EXPECT_EQ(answerTo(refusal, stranger), "");
    settle();
    EXPECT_FALSE(signIn.isDone());
    EXPECT_TRUE(answerTo(refusal).startsWith("HTTP/1.1 200 "));
    EXPECT_THROW(await(signIn), TaskCancelled);
}
