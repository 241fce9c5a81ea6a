#pragma once

#include "DevService/engine/StandInEngine.h"
#include "Platform/desktop/Tray.h"
#include "Platform/tunnel/TunnelEngine.h"
#include "TAVICore/brand/BrandConfig.h"
#include "TAVIONE/tests/LaunchFixture.h"
#include "ZuriruExt/provider/PacketZuriruProvider.h"

/// The stand-in engine, which also tells what it runs and can hang in a start.
class WatchedEngine : public StandInEngine {
public:
    /// Empty while the engine is stopped.
    QString document;
    /// Is called after a start has begun, and after a stop.
    std::function<void()> changed = [] {};
    std::function<bool()> hangs = [] { return false; };

    /// What the document has after "key = ", without quotes around it.
    QString setting(const QString &key) const
    {
        const QRegularExpression line('^' + key + " = \"?(.*?)\"?$", QRegularExpression::MultilineOption);
        return line.match(document).captured(1);
    }
    QString node() const { return setting("hostname"); }
    /// How long ago the latest start began.
    Seconds age() const { return Clock::shared().uptime() - startedAt_; }

    void start(const QString &text, Listener &listener) override
    {
        document = text;
        startedAt_ = Clock::shared().uptime();
        hanging_ = hangs() ? &listener : nullptr;
        changed();
        if (!hanging_)
            StandInEngine::start(text, listener);
    }
    void stop() override
    {
        document.clear();
        hanging_ ? hanging_->stopped() : StandInEngine::stop();
        changed();
    }
    /// By a name, since the address stands for the entries where only a relay works.
    Endpoint wayTo(const Endpoint &target) const override { return {"localhost", StandInEngine::wayTo(target).port}; }
    /// Lets a start go on that has no more reason to hang.
    void resume()
    {
        if (hanging_ && !document.isEmpty() && !hangs())
            StandInEngine::start(document, *std::exchange(hanging_, nullptr));
    }

private:
    Listener *hanging_ = nullptr;
    Seconds startedAt_{};
};

/// The launched application, the VPN service, the extension's own provider and the stand-in engine, all in one process
/// and on one clock, with no window open. Around them lie a network, nodes and a service that a test can spoil.
class StoryStage : public LaunchFixture {
protected:
    enum class Node { hangs, fails, isSilent, drops };
    struct NodeTrouble {
        NodeTrouble(Node kind = Node::fails, Seconds after = 0s) : kind(kind), after(after) {}

        Node kind;
        /// How long after each start a failure or a fall comes.
        Seconds after;
    };
    enum class Service { fine, slow, blocked, down };

    StoryStage()
    {
        service.lendServiceAccount();
        world.provide(std::make_shared<TunnelEngine>(&engine));
        world.vpn.makeProvider = [](TunnelHost &host) { return std::make_unique<PacketZuriruProvider>(host); };
        engine.hangs = [this] {
            const auto trouble = nodes.value(engine.node());
            return holdsStarts || trouble.kind == Node::hangs
                || (trouble.kind == Node::fails && engine.age() < trouble.after) || (!hasUplink && routerSwallows);
        };
        const auto &brand = BrandConfig::current();
        world.vpn.add(
            {.name = brand.vpnProfileName, .serverAddress = brand.vpnServerLabel(), .provider = brand.zuriruBundleID});
    }
    ~StoryStage() override
    {
        engine.changed = [] {};
        kill(&TestVPN::killExtension);
        settle();
    }

    /// The engine ends with the extension's process, and no start that is on its way may outlive that.
    void kill(void (TestVPN::*how)())
    {
        settle();
        if (!engine.document.isEmpty())
            engine.stop();
        (world.vpn.*how)();
    }

    // The stand-ins behave by it at once.
    void setNetwork(bool isThere)
    {
        LaunchFixture::setNetwork(isThere);
        layTroubles();
    }
    void setUplink(bool isThere)
    {
        LaunchFixture::setUplink(hasUplink = isThere);
        layTroubles();
    }

    static bool hasPath() { return Network::shared().path->isSatisfied(); }
    bool isOnline() const { return hasPath() && hasUplink; }
    bool isTunnelUp() const { return !engine.document.isEmpty() && service.tunnels().contains(engine.node()); }
    bool isOverRelay() const { return engine.setting("addresses").contains(relayAddress); }
    bool carries() const
    {
        return isTunnelUp() && isOnline() && (reachesEntries || isOverRelay())
            && nodes.value(engine.node(), Node::drops).kind == Node::drops;
    }

    /// Gives the entries a relay, which reaches all of them.
    void lendRelay()
    {
        QStringList names;
        for (const auto &entry : service.catalogue.entries.entries)
            names << entry.name;
        relay_.emplace(service.authority.issue(names), TestServerOptions{.address = relayAddress});
        relay_->answer = service.catalogue.server.answer;
        service.catalogue.entries.relays = {{1, relayAddress + QString(":%1").arg(relay_->port())}};
    }
    bool hasRelay() const { return relay_.has_value(); }

    /// Lets the stand-ins behave as the members below say. A tunnel that carries nothing swallows every request.
    void layTroubles()
    {
        carriesTraffic = !isTunnelUp() || carries();
        auto &troubles = service.troubles = {};
        if (!isOnline())
            troubles << Trouble{.engine = EngineTrouble::silent};
        else if (isTunnelUp() && !reachesEntries && !isOverRelay())
            troubles << Trouble{.host = engine.node(), .engine = EngineTrouble::silent};
        for (const auto &[node, trouble] : nodes.asKeyValueRange()) {
            const bool isRefusing = trouble.kind == Node::fails || trouble.kind == Node::drops;
            if (trouble.kind != Node::drops || (node == engine.node() && engine.age() >= trouble.after))
                troubles << Trouble{.host = node, .engine = isRefusing ? EngineTrouble::fail : EngineTrouble::silent};
        }
        if (!isOnline() || !carriesTraffic || serviceIs == Service::down)
            troubles << Trouble{.silent = true};
        else if (serviceIs == Service::blocked)
            troubles << Trouble{.direct = true, .silent = true};
        else if (serviceIs == Service::slow)
            troubles << Trouble{.delay = 4};
        if (!restartingNode.isEmpty())
            troubles << Trouble{.host = restartingNode, .engine = EngineTrouble::fail};
        engine.resume();
    }

    WatchedEngine engine;
    /// The nodes that are in trouble, by their names. All of them still answer a probe.
    QMap<QString, NodeTrouble> nodes;
    /// Has dropped its tunnels, and refuses new ones.
    QString restartingNode;
    /// Lets every start hang, so that something can happen in its middle.
    bool holdsStarts = false;
    bool hasUplink = true;
    /// Without its uplink the router lets a tunnel's start hang, instead of refusing it.
    bool routerSwallows = false;
    Service serviceIs = Service::fine;

private:
    std::optional<TestServer> relay_;
    /// Without a tray the application would open a window.
    const Observation tray_ = Tray::shared().isThere.observe([](bool isThere) {
        if (!isThere)
            Tray::shared().isThere = true;
    });
};
