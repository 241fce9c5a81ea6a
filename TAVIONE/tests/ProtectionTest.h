#pragma once

#include "Platform/testing/TestVPN.h"
#include "TAVICore/protection/DNSProtectionZuriruRules.h"
#include "TAVIONE/protection/DNSProtectionModel.h"
#include "TAVIONE/tests/ConnectionTest.h"

/// The ground of the protection's tests: a person who is signed in, and tunnels that read their rules as they start.
class ProtectionTest : public ConnectionTest {
protected:
    using enum DNSProtectionCategory;
    using Result = DNSProtectionModel::ExceptionResult;
    static constexpr auto path = "/api/account/protection";

    ProtectionTest()
    {
        world.vpn.onStart = [this](TestVPN::Start) -> Task<> {
            started << DNSProtectionZuriruRules::tomlLines(DNSProtectionZuriruRules::load());
            co_return;
        };
    }

    static DNSProtectionModel &model() { return DNSProtectionModel::shared(); }
    void load()
    {
        model().load();
        ASSERT_TRUE(passUntil([] { return !model().isLoading(); }));
    }

    /// The filter's lines at each start of a tunnel.
    QStringList started;
};
