#include "Platform/testing/TestNetwork.h"

#include "Platform/network/Address.h"

TestNetwork::TestNetwork()
{
    // The loopback in the role of a Wi-Fi card, so that sockets bound to it work.
    path = {.status = NetworkPath::Status::Satisfied, .interfaces = {{"lo", NetworkInterface::Type::WiFi}}};
}

Task<QList<QHostAddress>> TestNetwork::resolve(QString host)
{
    auto addresses = names.value(host);
    if (const auto literal = parseAddress(host); addresses.isEmpty() && literal.isLoopback())
        addresses << literal;
    if (addresses.isEmpty())
        throw ConnectionError(ConnectionError::Kind::DNS, 1, "no such host in this test");
    co_return addresses;
}
