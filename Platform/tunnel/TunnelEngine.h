#pragma once

#include "Platform/tasks/Promise.h"
#include "Platform/tunnel/EnginePlugin.h"
#include "Platform/values/Observation.h"
#include "Platform/vpn/TunnelValues.h"
#include "Platform/vpn/VPNError.h"

class Connection;

/// The installation's tunnel engine, for a provider: loaded on first use, awaited, and heard on the loop in the
/// order in which it spoke. A test puts a TestEngine behind it.
class TunnelEngine : private EnginePlugin::Listener {
public:
    using LogLevel = EnginePlugin::LogLevel;
    /// Gives the engine the profile's configuration. It is called on any thread, until the next start.
    using ReadProfile = std::function<QMap<QString, QString>()>;

    static TunnelEngine &shared();
    /// Loads the library that the setting "TunnelEngine" names.
    TunnelEngine();
    explicit TunnelEngine(EnginePlugin *plugin);
    virtual ~TunnelEngine() = default;

    /// False when none is named, or what is named isn't an engine. start() throws then, and the rest does nothing.
    bool isInstalled() const { return plugin_; }
    static bool isRejection(const VPNError &error);

    /// Ends when the tunnel is up; throws the engine's error as VPNError, its secrets masked. A cancelled start throws
    /// TaskCancelled at once, and stops the engine.
    Task<> start(QString document, ReadProfile readProfile = {});
    /// Harmless when the engine doesn't run.
    Task<> stop();
    void sleep();
    void wake();
    void setLogLevel(LogLevel level);

    QString deviceName() const;
    TunnelTraffic traffic() const;
    /// A TCP connection through the tunnel. Throws ConnectionError.
    Task<std::shared_ptr<Connection>> connect(QString host, quint16 port) const;

    Observation observeLog(std::function<void(LogLevel level, const QString &line)> observer);
    Observation observeDNSEvents(std::function<void(const QString &event)> observer);
    Observation observeNetworkSettings(std::function<void(const std::optional<NetworkSettings> &settings)> observer);
    Observation observeGivingUp(std::function<void(const std::optional<VPNError> &error)> observer);

private:
    void started(const std::optional<EnginePlugin::Error> &error) override;
    void stopped() override;
    void gaveUp(const std::optional<EnginePlugin::Error> &error) override;
    void logged(LogLevel level, const QString &line) override;
    void dnsEvent(const QString &event) override;
    void announced(const std::optional<NetworkSettings> &settings) override;
    QMap<QString, QString> profileConfiguration() const override;
    void beginToStop();
    void onLoop(std::function<void()> work);

    EnginePlugin *plugin_;
    bool isRunning_ = false;
    Promise<> started_;
    Promise<> stopped_;
    Observers<LogLevel, QString> log_;
    Observers<QString> dnsEvents_;
    Observers<std::optional<VPNError>> givingUp_;
    Observers<std::optional<NetworkSettings>> networkSettings_;
    mutable QMutex profileLock_;
    ReadProfile readProfile_;
    QObject receiver_;
};

/// "error", "warn", … (see EnumTexts.h).
const QStringList &textsOf(EnginePlugin::LogLevel);
