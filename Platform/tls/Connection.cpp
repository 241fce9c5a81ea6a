#include "Platform/tls/Connection.h"

#include "Platform/network/Address.h"
#include "Platform/tasks/Timing.h"
#include "Platform/trust/Trust.h"

#include <openssl/err.h>
#include <openssl/ssl.h>

#include <QSocketNotifier>

#include <csignal>
#include <netdb.h>
#include <sys/socket.h>

namespace {

using Kind = ConnectionError::Kind;

/// So long an address may be silent before the next one is tried too: all of one kind may be dead.
constexpr auto headStart = 250ms;

ConnectionError systemError(int number)
{
    return {Kind::System, number, strerror(number)};
}

ConnectionError lastError()
{
    const auto code = ERR_peek_last_error();
    if (code == 0 || ERR_SYSTEM_ERROR(code))
        return systemError(errno ? errno : ECONNRESET);
    return {Kind::TLS, ERR_GET_REASON(code), ERR_reason_error_string(code)};
}

Task<> until(int socket, QSocketNotifier::Type isReady)
{
    const Promise<> ready;
    const QSocketNotifier notifier(socket, isReady);
    QObject::connect(&notifier, &QSocketNotifier::activated, [ready] { ready.finish(); });
    co_await ready;
}

/// Repeats a call on a stream until it gets through, and gives its result; 0 when the other side has closed.
template <class F> Task<int> complete(BIO *stream, F call)
{
    for (;;) {
        ERR_clear_error();
        errno = 0;
        const int result = call();
        if (result > 0)
            co_return result;
        if (!BIO_should_retry(stream)) {
            if (errno == 0 && ERR_peek_error() == 0)
                co_return 0;
            throw lastError();
        }
        co_await until(int(BIO_get_fd(stream, nullptr)),
                       BIO_should_write(stream) ? QSocketNotifier::Write : QSocketNotifier::Read);
    }
}

int judgeChain(X509_STORE_CTX *context, void *options)
{
    const auto presented = toCertificates(X509_STORE_CTX_get0_untrusted(context));
    if (static_cast<TLSOptions *>(options)->accepts(presented))
        return 1;
    X509_STORE_CTX_set_error(context, X509_V_ERR_APPLICATION_VERIFICATION);
    return 0;
}

QByteArray protocolList(const QByteArrayList &protocols)
{
    QByteArray list;
    for (const auto &protocol : protocols)
        list += char(protocol.size()) + protocol;
    return list;
}

} // namespace

Task<std::shared_ptr<Connection>> Connection::open(QString host, quint16 port, std::optional<TLSOptions> tls,
                                                   Route route)
{
    // What a closed socket is written to must not end the process.
    static const auto ignored [[maybe_unused]] = std::signal(SIGPIPE, SIG_IGN);

    auto &network = Network::shared();
    const auto interface = network.interfaceFor(route).toUtf8();
    QList<Task<std::shared_ptr<Connection>>> dials;
    for (const auto &address : co_await network.resolve(host))
        dials << dial(address, port, address.isLoopback() ? QByteArray() : interface);
    const auto connection = co_await firstToSucceed(dials, headStart);
    if (tls) {
        if (!tls->accepts) {
            tls->accepts = [name = tls->serverName.isEmpty() ? host : tls->serverName](const auto &presented) {
                return !evaluateTrust(presented, name).isEmpty();
            };
        }
        co_await connection->secure(*tls);
    }
    co_return connection;
}

Task<std::shared_ptr<Connection>> Connection::dial(QHostAddress address, quint16 port, QByteArray interface)
{
    addrinfo hints{};
    hints.ai_flags = AI_NUMERICHOST | AI_NUMERICSERV;
    hints.ai_socktype = SOCK_STREAM;
    addrinfo *found = nullptr;
    if (getaddrinfo(address.toString().toLatin1().constData(), QByteArray::number(port).constData(), &hints, &found)
        != 0)
        throw systemError(EADDRNOTAVAIL);
    const OpenSSLOwned<addrinfo, freeaddrinfo> target(found);

    const int socket = ::socket(target->ai_family, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    if (socket < 0)
        throw systemError(errno);
    const auto connection = std::make_shared<Connection>();
    connection->stream_.reset(BIO_new_socket(socket, BIO_CLOSE));
    if (!interface.isEmpty()
        && setsockopt(socket, SOL_SOCKET, SO_BINDTODEVICE, interface.constData(), socklen_t(interface.size())) != 0)
        throw systemError(errno);
    if (connect(socket, target->ai_addr, target->ai_addrlen) == 0)
        co_return connection;
    if (errno != EINPROGRESS)
        throw systemError(errno);
    co_await until(socket, QSocketNotifier::Write);
    int error = 0;
    socklen_t size = sizeof error;
    getsockopt(socket, SOL_SOCKET, SO_ERROR, &error, &size);
    if (error != 0)
        throw systemError(error);
    co_return connection;
}

Task<> Connection::secure(TLSOptions options)
{
    const OpenSSLOwned<SSL_CTX, SSL_CTX_free> context(SSL_CTX_new(TLS_client_method()));
    SSL_CTX_set_max_proto_version(context.get(), options.highest == TLSVersion::v12 ? TLS1_2_VERSION : 0);
    // Without renegotiation the server is judged only here, while the options live.
    SSL_CTX_set_options(context.get(), SSL_OP_IGNORE_UNEXPECTED_EOF | SSL_OP_NO_RENEGOTIATION);
    SSL_CTX_set_verify(context.get(), SSL_VERIFY_PEER, nullptr);
    SSL_CTX_set_cert_verify_callback(context.get(), judgeChain, &options);

    auto *tls = BIO_new_ssl(context.get(), true);
    stream_.reset(BIO_push(tls, stream_.release()));
    SSL *session = nullptr;
    BIO_get_ssl(tls, &session);
    const auto protocols = protocolList(options.protocols);
    SSL_set_alpn_protos(session, reinterpret_cast<const uchar *>(protocols.constData()), uint(protocols.size()));
    if (!options.serverName.isEmpty() && parseAddress(options.serverName).isNull())
        SSL_set_tlsext_host_name(session, QUrl::toAce(options.serverName).constData());
    if (co_await complete(stream_.get(), [tls] { return int(BIO_do_handshake(tls)); }) == 0)
        throw ConnectionError(Kind::TLS, SSL_R_UNEXPECTED_EOF_WHILE_READING, "closed during the handshake");
}

Task<> Connection::send(QByteArray bytes)
{
    for (int sent = 0; sent < bytes.size();) {
        const int written = co_await complete(stream_.get(), [&] {
            return BIO_write(stream_.get(), bytes.constData() + sent, int(bytes.size()) - sent);
        });
        if (written == 0)
            throw systemError(EPIPE);
        sent += written;
    }
}

Task<QByteArray> Connection::receive()
{
    QByteArray buffer(65536, Qt::Uninitialized);
    buffer.truncate(co_await complete(stream_.get(), [&] { return BIO_read(stream_.get(), buffer.data(), 65536); }));
    co_return buffer;
}

QString Connection::interfaceName() const
{
    sockaddr_storage storage{};
    socklen_t size = sizeof storage;
    getsockname(int(BIO_get_fd(stream_.get(), nullptr)), reinterpret_cast<sockaddr *>(&storage), &size);
    const QHostAddress own(reinterpret_cast<sockaddr *>(&storage));
    for (const auto &interface : Network::shared().interfaces()) {
        if (interface.addresses.contains(own))
            return interface.name;
    }
    return {};
}
