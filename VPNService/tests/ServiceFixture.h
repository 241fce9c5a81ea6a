#pragma once

#include "Platform/testing/TestVPN.h"
#include "Platform/testing/TestWorld.h"

#include <gtest/gtest.h>

/// The service with one profile, as its client meets it.
class ServiceFixture : public testing::Test {
protected:
    using enum TunnelStatus;
    using Statuses = QList<TunnelStatus>;

    ServiceFixture() { vpn.profiles(); }

    /// The statuses since the last look.
    Statuses statuses()
    {
        settle();
        return std::exchange(seen_, {});
    }
    void raise()
    {
        await(tunnel.start());
        ASSERT_EQ(statuses(), (Statuses{connecting, connected}));
    }

    TestWorld world;
    TestVPN &vpn = world.vpn;
    VPNProfile profile = vpn.add({.name = "Mine", .provider = "example.tunnel", .configuration = {{"config", "a"}}});
    VPNConnection &tunnel = vpn.connection(profile);
    const VPNError refusal{"Provider", -7, "no way"};

private:
    Statuses seen_;
    const Observation seeing_ = vpn.observeStatus([this](const QString &id, TunnelStatus status) {
        if (id == profile.id() && std::exchange(isLoaded_, true))
            seen_ << status;
    });
    bool isLoaded_ = false;
};

/// The code of the service's error that a call ends with; 0 for none.
template <class T> int codeOf(Task<T> call)
{
    try {
        await(call);
    } catch (const VPNError &error) {
        return error.domain == VPNError::serviceDomain ? error.code : -1;
    }
    return 0;
}
