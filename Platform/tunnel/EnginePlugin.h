#pragma once

#include "Platform/tunnel/NetworkSettings.h"

#include <QMap>
#include <QtPlugin>

#include <optional>

/// What a tunnel engine implements: the root object of a Qt plug-in, which an installation names in the setting
/// "TunnelEngine". The engine sets up device, addresses, routes and name servers itself, and all of that ends with
/// its process. It needs only this header and NetworkSettings.h of us; our own code goes through TunnelEngine.
///
/// It is called on one thread and must not block it. It may report from any thread, from inside a call too.
///
/// While the tunnel is up, the programs still need the real network:
/// - They know it by the main table's default route, which must stay there and lead to the real device. Otherwise the
///   network counts as lost, and a connect never gets past "Connecting…". Traffic comes into the tunnel by the routes
///   0.0.0.0/1 and 128.0.0.0/1, or by a table of the engine's own.
/// - What they send from sockets that are bound to that device must get out past the tunnel, and through the engine's
///   kill switch too. Where that is an "unreachable" route, the rule "oif DEVICE lookup main" must come before it.
class EnginePlugin {
public:
    enum class LogLevel { error, warn, info, debug, trace };

    struct Error {
        QString domain;
        int code = 0;
        /// Its words choose the reason that is reported, such as "timeout" or "certificate": see TunnelFailures.cpp.
        QString text;
    };
    /// The engine's own domain, in which code 0 says that it rejects the document. Every other error of a start counts
    /// against the server, which is then left for another.
    static constexpr auto errorDomain = "TrustZuriruClient.ZuriruError";

    struct Endpoint {
        QString host;
        quint16 port = 0;
    };

    /// Outlives the engine's use.
    class Listener {
    public:
        /// The one answer to start(), unless stop() came first. After an error the engine has stopped.
        virtual void started(const std::optional<Error> &error) = 0;
        /// The one answer to stop(): device and routes are gone. It must come within 20 s, or the process is killed.
        virtual void stopped() = 0;
        /// A tunnel that was up is lost for good. stop() follows.
        virtual void gaveUp(const std::optional<Error> &error) = 0;
        /// Only errors and warnings are kept, in the tunnel's log.
        virtual void logged(LogLevel level, const QString &line) = 0;
        /// What the DNS filter did, as one JSON object.
        virtual void dnsEvent(const QString &event) = 0;
        /// How the device is set up: before started(), and whenever that changes. Nothing when it no longer is.
        virtual void announced(const std::optional<NetworkSettings> &settings) = 0;
        /// The profile's configuration. From start() to its failure or to stop(), "config" holds that start's document.
        virtual QMap<QString, QString> profileConfiguration() const = 0;

    protected:
        ~Listener() = default;
    };

    virtual ~EnginePlugin() = default;

    /// Takes a TOML document, whose "loglevel" holds until setLogLevel().
    virtual void start(const QString &document, Listener &listener) = 0;
    virtual void stop() = 0;
    virtual void sleep() = 0;
    virtual void wake() = 0;
    virtual void setLogLevel(LogLevel level) = 0;

    /// Empty for an engine without a device.
    virtual QString deviceName() const = 0;
    /// Both count from the last start.
    virtual quint64 receivedBytes() const = 0;
    virtual quint64 sentBytes() const = 0;
    /// Where to connect in order to reach a TCP port through the tunnel: the target itself where routes lead there.
    virtual Endpoint wayTo(const Endpoint &target) const { return target; }
};

Q_DECLARE_INTERFACE(EnginePlugin, "vpn.EnginePlugin/2")
