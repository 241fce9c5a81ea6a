#pragma once

#include "Platform/network/MeteredWatch.h"
#include "Platform/network/Network.h"
#include "Platform/time/Clock.h"

#include <QHostInfo>
#include <QSocketNotifier>

/// The network as the kernel reports it, and what NetworkManager says of its cost.
class SystemNetwork : public Network {
public:
    /// With this variable in its environment a program finds no host but this machine, and so reaches none. It is for
    /// the real programs in tests and trials, which would dial public resolvers otherwise.
    static constexpr auto loopbackOnly = "LOOPBACK_ONLY";

    SystemNetwork();
    ~SystemNetwork() override;

    QList<NetworkInterface> interfaces() const override;
    Task<QList<QHostAddress>> resolve(QString host) override;

private:
    Task<QHostInfo> lookUp(QString host);
    void update();

    int changes_;
    QSocketNotifier notifier_;
    bool isMetered_ = false;
    MeteredWatch metered_;

    struct Lookup {
        Task<QHostInfo> task;
        Seconds begunAt{};
    };
    /// What names mean on this network. QHostInfo would keep the answers of the one that was left.
    QHash<QString, Lookup> lookups_;
    TaskOwner tasks_;
};
