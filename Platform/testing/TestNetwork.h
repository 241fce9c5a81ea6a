#pragma once

#include "Platform/network/Network.h"

/// A network that the test turns: assign to `path`, change the interfaces, and say where names, and literal
/// addresses other than the loopback's, lead. Nothing goes further than this machine.
class TestNetwork : public Network {
public:
    TestNetwork();

    QList<NetworkInterface> interfaces() const override { return all; }
    Task<QList<QHostAddress>> resolve(QString host) override;

    QList<NetworkInterface> all;
    QHash<QString, QList<QHostAddress>> names = {{"localhost", {QHostAddress::LocalHost}}};
};
