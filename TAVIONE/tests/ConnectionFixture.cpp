#include "TAVIONE/tests/ConnectionTest.h"

#include "Platform/testing/TestVPN.h"
#include "TAVICore/account/SignInAPI.h"
#include "TAVICore/api/APIClient.h"
#include "TAVICore/brand/BrandConfig.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/tunnel/DesiredState.h"
#include "TAVICore/widget/WidgetReloads.h"
#include "TAVIONE/connection/profile/PermissionExplainer.h"
#include "TAVIONE/connection/restricted/RestrictedNetworkDetector.h"
#include "TAVIONE/network/RawReachability.h"

#include <iostream>

/// Nobody answers there.
static constexpr auto nowhere = "127.0.0.9";

ConnectionTest::ConnectionTest()
{
    resolver_.listen(QHostAddress::LocalHost);
    QObject::connect(&resolver_, &QTcpServer::newConnection, [this] { delete resolver_.nextPendingConnection(); });
    RawReachability::resolverPort = resolver_.serverPort();
    for (auto &canary : RestrictedNetworkDetector::shared().canaries)
        canary.port = resolver_.serverPort();
    layNames();
    world.vpn.onStart = [this](TestVPN::Start) -> Task<> {
        if (DesiredState::get() == false) {
            VPNError refusal("ZuriruExt", -4, "The app has the VPN switched off");
            refusal.waitsFor = {BrandConfig::current().appGroup, DesiredState::key};
            throw refusal;
        }
        if (!hasNetwork())
            throw VPNError(VPNError::connectionFailed, "No network");
        co_return;
    };

    VPNEntries::shared().enabled = true;
    APIClient::shared().saveAuthToken(await(api::authWithDevice("0B7F3E52-51C6-4E0D", "PC", "macos")).token);
    ClientEventQueue::shared().upload = [this](QList<ClientEventQueue::Event> events) -> Task<> {
        uploaded_ << events;
        co_return;
    };
}

ConnectionTest::~ConnectionTest()
{
    TaskOwner::endEverything();
    // A message that is still on its way may bring an event, when this fixture has gone.
    ClientEventQueue::shared().upload = [](QList<ClientEventQueue::Event>) -> Task<> { co_return; };
    if (HasFailure())
        std::cout << log.lines().mid(std::max<qsizetype>(0, log.lines().size() - 150)).join('\n').toStdString() << '\n';
}

VPNManager &ConnectionTest::vpn()
{
    if (!manager_) {
        manager_ = &VPNManager::shared();
        manager_->explainer().install({[]() -> Task<> { co_return; }});
        RestrictedNetworkDetector::shared().start();
        settle();
    }
    return *manager_;
}

TaskOwner::Started<bool> ConnectionTest::press(ConnectRequest request)
{
    return start(vpn().connect(std::move(request)));
}

bool ConnectionTest::connect()
{
    const auto connecting = press();
    return passUntil([&] { return connecting.isDone() && shown() == VPNStatus::connected; });
}

void ConnectionTest::switchInWidget(bool on)
{
    DesiredState::set(on, "widget");
    DesiredState::setSwitchedOff(!on);
    on ? world.vpn.raise() : world.vpn.lower();
    for (auto profile : on ? QList<VPNProfile>() : world.vpn.profiles()) {
        profile.isOnDemandEnabled = false;
        start(world.vpn.save(profile));
    }
    reloadAllTimelines();
}

void ConnectionTest::setNetwork(bool isThere)
{
    world.network.path = isThere ? TestNetwork().path.get() : NetworkPath();
    world.network.sources = isThere ? QList{QHostAddress(QHostAddress::LocalHost)} : QList<QHostAddress>();
    layNames();
}

void ConnectionTest::setUplink(bool isThere)
{
    hasUplink_ = isThere;
    layNames();
}

void ConnectionTest::swallowWithoutUplink()
{
    for (const int port :
         {QUrl(service.origin()).port(), int(service.catalogue.entryFor("").port), int(resolver_.serverPort())})
        silentPorts_.emplace_back(QHostAddress(nowhere), port);
}

void ConnectionTest::loseIPv6()
{
    hasDeadIPv6_ = true;
    for (auto &entry : service.catalogue.entries.entries)
        entry.addresses.clear();
    silentPorts_.emplace_back(QHostAddress::LocalHostIPv6, service.catalogue.entryFor("").port);
    layNames();
}

/// A full queue takes no more connections, and refuses none.
ConnectionTest::SilentPort::SilentPort(const QHostAddress &address, int port)
{
    server.setListenBacklogSize(0);
    server.listen(address, quint16(port));
    server.pauseAccepting();
    for (auto &waiting : queue)
        waiting.connectToHost(server.serverAddress(), server.serverPort());
}

void ConnectionTest::moveToOtherNetwork()
{
    using enum NetworkInterface::Type;
    auto path = world.network.path.get();
    auto &type = path.interfaces.first().type;
    type = type == Wired ? WiFi : Wired;
    world.network.path = path;
}

bool ConnectionTest::hasNetwork() const
{
    return hasUplink_ && Network::shared().path->isSatisfied();
}

void ConnectionTest::layNames()
{
    const auto lead = [this](const QString &name, bool isReachable, const QString &address = "127.0.0.1") {
        world.network.names[name] = {QHostAddress(isReachable ? address : nowhere)};
    };
    lead("localhost", hasNetwork());
    for (const auto *address : {"127.0.0.2", relayAddress})
        lead(address, hasNetwork(), address);
    lead(Catalogue::address, hasNetwork() && reachesEntries);
    for (const auto &entry : service.catalogue.entries.entries) {
        lead(entry.name, hasNetwork() && reachesEntries);
        if (hasDeadIPv6_)
            world.network.names[entry.name].prepend(QHostAddress::LocalHostIPv6);
    }
    for (const auto &resolver : RawReachability::publicResolvers)
        lead(resolver, hasNetwork() && carriesTraffic);
    for (const auto &canary : RestrictedNetworkDetector::shared().canaries)
        lead(canary.host, hasNetwork() && reachesCanaries);
}

void ConnectionTest::drain()
{
    // All ends of all connections are in this process, so what one has sent is waiting for the other at once.
    for (int quietTurns = 0; quietTurns < 3;) {
        settle();
        quietTurns = QAbstractEventDispatcher::instance()->processEvents(QEventLoop::AllEvents) ? 0 : quietTurns + 1;
    }
}

void ConnectionTest::turn(Seconds step)
{
    layNames();
    if (carriesTraffic && hasNetwork())
        world.vpn.traffic.receivedBytes += 100'000;
    world.advance(step);
    drain();
}

void ConnectionTest::pass(Seconds duration, Seconds step)
{
    drain();
    for (; duration > 0s; duration -= step)
        turn(std::min(step, duration));
}

bool ConnectionTest::passUntil(const std::function<bool()> &condition, Seconds limit)
{
    drain();
    for (; limit > 0s && !condition(); limit -= 0.25s)
        turn(0.25s);
    return condition();
}

bool ConnectionTest::passUntilShown(VPNStatus::State state, Seconds limit)
{
    return passUntil([&] { return shown() == state; }, limit);
}

QList<ClientEventQueue::Event> ConnectionTest::events(const QString &name) const
{
    auto all = uploaded_ + ClientEventQueue::shared().waiting();
    all.removeIf([&](const auto &event) { return event.event != name; });
    return all;
}

bool ConnectionTest::logged(const QString &text) const
{
    return !log.lines().filter(text).isEmpty();
}

void PrintTo(const VPNStatus &status, std::ostream *out)
{
    *out << status.displayText().toStdString();
}

void PrintTo(VPNStatus::State state, std::ostream *out)
{
    PrintTo(VPNStatus(state), out);
}
