#pragma once

#include "Platform/network/Network.h"
#include "Platform/trust/OpenSSL.h"

enum class TLSVersion { v12, v13 };

struct TLSOptions {
    /// Asked for in the handshake (SNI).
    QString serverName;
    /// Application protocols offered, the preferred one first (ALPN).
    QByteArrayList protocols;
    TLSVersion highest = TLSVersion::v13;
    /// Judges the certificates that the server presented, before anything is sent. Without one they must
    /// lead to a trusted root and name the server.
    std::function<bool(const QList<QSslCertificate> &presented)> accepts;
};

/// One TCP connection, plain or with TLS, for probes and for HTTP to a literal address. All waits end at
/// once when their task is cancelled; the connection closes with its last handle.
///
///     const auto connection = co_await withTimeout(5s, Connection::open("192.0.2.1", 443, {{.serverName = name}}));
///     co_await connection->send(request);
class Connection {
public:
    /// Connects to a literal address, or to the first address of a name that answers. Throws ConnectionError.
    static Task<std::shared_ptr<Connection>> open(QString host, quint16 port, std::optional<TLSOptions> tls = {},
                                                  Route route = Route::System);

    Task<> send(QByteArray bytes);
    /// What has arrived, 64 KiB at most; empty when the other side has closed.
    Task<QByteArray> receive();

    /// The interface that the connection goes through.
    QString interfaceName() const;

private:
    static Task<std::shared_ptr<Connection>> dial(QHostAddress address, quint16 port, QByteArray interface);
    Task<> secure(TLSOptions options);

    OpenSSLOwned<BIO, BIO_free_all> stream_;
};
