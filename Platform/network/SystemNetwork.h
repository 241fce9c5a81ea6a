#pragma once

#include "Platform/network/Network.h"

#include <QSocketNotifier>

/// The network as the kernel reports it, and what NetworkManager says of its cost.
class SystemNetwork : public Network {
public:
    SystemNetwork();
    ~SystemNetwork() override;

    QList<NetworkInterface> interfaces() const override;
    Task<QList<QHostAddress>> resolve(QString host) override;

private:
    void update();

    int changes_;
    QSocketNotifier notifier_;
};
