/*
 * Two coroutine probes of a DNS resolver over TCP. The one past the tunnel is content with an
 * accepted connection; the one through it sends a fresh query and reads until the reply's header
 * can be matched to it. Both turn a ConnectionError into false, while other exceptions reach the
 * caller.
 */
#include "ZuriruExt/watch/ResolverProbes.h"

#include "Platform/tls/Connection.h"
#include "Platform/tunnel/TunnelEngine.h"

namespace {

constexpr quint16 dnsPort = 53;

/// The query as it goes over TCP, with its length in front.
QByteArray randomQuery()
{
    auto &random = *QRandomGenerator::global();
    const QByteArray label = "tavi" + QByteArray::number(random.generate(), 36);
    const QByteArray oneRecursiveQuestion = QByteArray::fromHex("0100 0001 0000 0000 0000");
    const QByteArray rootTypeAClassIN = QByteArray::fromHex("00 0001 0001");

    QByteArray message;
    message.append(char(random.generate())).append(char(random.generate())).append(oneRecursiveQuestion);
    for (const auto &part : QByteArrayList{label, "example", "com"})
        message.append(char(part.size())).append(part);
    message.append(rootTypeAClassIN);
    // The length prefix is two bytes, high byte first. The message has at most 41 bytes (12 of
    // header, 24 of name, 5 of ending), so the high byte is zero.
    return message.prepend(char(message.size())).prepend('\0');
}

} // namespace

Task<bool> ResolverProbes::reachOutside(QString host)
{
    try {
        co_await Connection::open(host, dnsPort, std::nullopt, Route::OutsideTunnel);
        co_return true;
    } catch (const ConnectionError &) {
        co_return false;
    }
}

Task<bool> ResolverProbes::askThroughZuriru(QString host)
{
    // Two bytes of length, two of the identifier, then the flag of an answer.
    constexpr qsizetype needed = 5;
    const QByteArray query = randomQuery();
    QByteArray answer;
    try {
        const auto connection = co_await TunnelEngine::shared().connect(host, dnsPort);
        co_await connection->send(query);
        while (answer.size() < needed) {
            const QByteArray more = co_await connection->receive();
            if (more.isEmpty())
                co_return false;
            answer += more;
        }
    } catch (const ConnectionError &) {
        co_return false;
    }
    // Both buffers begin with the length, so the identifier is at offset 2 in each. The response
    // code isn't looked at: a reply that the name doesn't exist counts as an answer.
    co_return answer.sliced(2, 2) == query.sliced(2, 2) && (answer[4] & 0x80);
}
