/*
 * Loads the engine plug-in and turns its callbacks into tasks and observations. start() and stop()
 * wait for the promises started_ and stopped_, which the engine's answers settle. Those answers
 * may come from any thread, so they pass through onLoop() to the thread of receiver_. Only
 * profileConfiguration() is answered on the calling thread, under profileLock_. A start first
 * stops what runs and waits for its end, so two runs never overlap.
 */
#include "Platform/tunnel/TunnelEngine.h"

#include "Platform/log/LogRedaction.h"
#include "Platform/log/Logger.h"
#include "Platform/process/Program.h"
#include "Platform/tls/Connection.h"
#include "Platform/world/World.h"

namespace {

/// The library stays until the process ends.
EnginePlugin *load(const QString &path)
{
    if (path.isEmpty()) {
        Logger("Tunnel").error("There is no tunnel engine: the setting \"TunnelEngine\" is missing");
        return nullptr;
    }
    QPluginLoader loader(path);
    // Known before any code of the library runs.
    const auto made = loader.metaData()["IID"].toString();
    const QString wanted = qobject_interface_iid<EnginePlugin *>();
    auto *engine = made == wanted ? qobject_cast<EnginePlugin *>(loader.instance()) : nullptr;
    if (!engine) {
        // Without an interface name, or with the right one, the loading itself has failed, and the
        // loader knows why.
        const auto reason = made.isEmpty() || made == wanted
            ? loader.errorString()
            : formatted(u"its interface is \"%s\", and not \"%s\"", made, wanted);
        Logger("Tunnel").error("%s is no tunnel engine that this version can load: %s", path, reason);
    }
    return engine;
}

/// An engine may quote its document, and the text goes on to other programs, their logs and the diagnosis.
std::optional<VPNError> errorOf(const std::optional<EnginePlugin::Error> &error)
{
    return error ? std::optional(VPNError(error->domain, error->code, LogRedaction::secrets(error->text)))
                 : std::nullopt;
}

} // namespace

const QStringList &textsOf(EnginePlugin::LogLevel)
{
    // In the order of LogLevel, so that a level's number is its index: error is 0, trace is 4. The
    // argument's value isn't used.
    static const QStringList texts{"error", "warn", "info", "debug", "trace"};
    return texts;
}

TunnelEngine &TunnelEngine::shared()
{
    return World::shared<TunnelEngine>();
}

TunnelEngine::TunnelEngine() : TunnelEngine(load(Program::shared().settings.value("TunnelEngine").toString())) {}

TunnelEngine::TunnelEngine(EnginePlugin *plugin) : plugin_(plugin)
{
    // Nothing runs yet. Otherwise the first start(), which calls stop(), would wait for an answer
    // that no engine gives.
    stopped_.finish();
}

bool TunnelEngine::isRejection(const VPNError &error)
{
    return error.domain == EnginePlugin::errorDomain && error.code == 0;
}

Task<> TunnelEngine::start(QString document, ReadProfile readProfile)
{
    if (!plugin_)
        throw VPNError(VPNError::configurationInvalid, "No tunnel engine is installed");
    // Waits also for a stop that is already under way, when isRunning_ is false but stopped_ is
    // still open.
    co_await stop();
    if (co_await isCancelled())
        throw TaskCancelled();
    {
        // Replaced before the engine starts, since it may ask for the configuration at once and
        // from another thread.
        const QMutexLocker locked(&profileLock_);
        readProfile_ = std::move(readProfile);
    }
    // Both are set before the call, because the engine may answer from inside it; set afterwards,
    // they would wipe out that answer.
    started_ = {};
    isRunning_ = true;
    plugin_->start(document, *this);
    // An engine's error is thrown from here. When the task is cancelled instead, the engine is
    // told to stop, but only the next stop() or start() waits until it has.
    if (!co_await started_.unlessCancelled()) {
        beginToStop();
        throw TaskCancelled();
    }
}

Task<> TunnelEngine::stop()
{
    beginToStop();
    co_await stopped_;
}

void TunnelEngine::beginToStop()
{
    // The engine gets one stop() for a start at most, and none after a failed start, which has
    // cleared the flag.
    if (!std::exchange(isRunning_, false))
        return;
    // Releases a start() that still waits, as the engine owes it no answer after a stop.
    started_.fail(TaskCancelled());
    // Renewed before the call, since stopped() may come from inside it.
    stopped_ = {};
    plugin_->stop();
}

void TunnelEngine::sleep()
{
    if (isRunning_)
        plugin_->sleep();
}

void TunnelEngine::wake()
{
    if (isRunning_)
        plugin_->wake();
}

void TunnelEngine::setLogLevel(LogLevel level)
{
    if (plugin_)
        plugin_->setLogLevel(level);
}

QString TunnelEngine::deviceName() const
{
    return isRunning_ ? plugin_->deviceName() : QString();
}

TunnelTraffic TunnelEngine::traffic() const
{
    // Needs no running tunnel, unlike deviceName(), so the counts can still be asked for after the
    // end.
    return plugin_ ? TunnelTraffic{plugin_->receivedBytes(), plugin_->sentBytes()} : TunnelTraffic();
}

Task<std::shared_ptr<Connection>> TunnelEngine::connect(QString host, quint16 port) const
{
    if (!isRunning_)
        throw ConnectionError(ConnectionError::Kind::System, ENETDOWN, "no tunnel is up");
    // The engine may name another endpoint; by default it is the target itself.
    const auto way = plugin_->wayTo({host, port});
    co_return co_await Connection::open(way.host, way.port);
}

Observation TunnelEngine::observeLog(std::function<void(LogLevel, const QString &)> observer)
{
    return Observation(log_.add(std::move(observer)));
}

Observation TunnelEngine::observeDNSEvents(std::function<void(const QString &)> observer)
{
    return Observation(dnsEvents_.add(std::move(observer)));
}

Observation TunnelEngine::observeNetworkSettings(std::function<void(const std::optional<NetworkSettings> &)> observer)
{
    return Observation(networkSettings_.add(std::move(observer)));
}

Observation TunnelEngine::observeGivingUp(std::function<void(const std::optional<VPNError> &)> observer)
{
    return Observation(givingUp_.add(std::move(observer)));
}

void TunnelEngine::started(const std::optional<EnginePlugin::Error> &error)
{
    onLoop([this, error] {
        // An error that arrives after a stop has settled the promise isn't a failed start any
        // more.
        if (!error || started_.isDone())
            return started_.finish();
        // The engine has stopped by itself, so a later stop() must not call it; stopped_ is still
        // settled from before.
        isRunning_ = false;
        started_.fail(*errorOf(error));
    });
}

void TunnelEngine::stopped()
{
    onLoop([this] { stopped_.finish(); });
}

void TunnelEngine::gaveUp(const std::optional<EnginePlugin::Error> &error)
{
    onLoop([this, error] {
        // Tested on the loop rather than when the engine called, because a stop may have come in
        // between. The flag stays set, so that the stop() that follows still reaches the engine.
        if (isRunning_)
            givingUp_.call(errorOf(error));
    });
}

void TunnelEngine::logged(LogLevel level, const QString &line)
{
    // Captures copies, since queued work runs after the engine's references may have ended.
    onLoop([=, this] { log_.call(level, line); });
}

void TunnelEngine::dnsEvent(const QString &event)
{
    onLoop([=, this] { dnsEvents_.call(event); });
}

void TunnelEngine::announced(const std::optional<NetworkSettings> &settings)
{
    onLoop([=, this] {
        if (isRunning_)
            networkSettings_.call(settings);
    });
}

QMap<QString, QString> TunnelEngine::profileConfiguration() const
{
    const QMutexLocker locked(&profileLock_);
    // The function given to start() runs on the engine's calling thread and with the lock held, so
    // a slow one holds up the next start().
    return readProfile_ ? readProfile_() : QMap<QString, QString>();
}

void TunnelEngine::onLoop(std::function<void()> work)
{
    // On the receiver's own thread the work is done at once, so an answer from inside
    // plugin_->start() has taken effect when that call returns. From other threads it is queued.
    if (QThread::currentThread() == receiver_.thread())
        work();
    else
        QMetaObject::invokeMethod(&receiver_, std::move(work), Qt::QueuedConnection);
}
