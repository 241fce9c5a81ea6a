/*
 * Checks that the reachability probe tells a service that doesn't answer from a device without a
 * network. A TLS server with a certificate from a test authority stands in for the fallback host,
 * and the clock is advanced by hand, so each wait for a request must come before the timeout is
 * run out.
 */
#include "Platform/http/URLError.h"
#include "Platform/process/Program.h"
#include "Platform/tasks/Timing.h"
#include "Platform/testing/TestServer.h"
#include "Platform/testing/TestWorld.h"
#include "Platform/trust/TrustRoots.h"
#include "TAVICore/hosts/APIHosts.h"
#include "TAVICore/reachability/ReachabilityProbe.h"

#include <gtest/gtest.h>

TEST(ReachabilityTest, ASilentServiceIsNoMissingNetwork)
{
    TestWorld world;
    const TestAuthority authority;
    TrustRoots::shared().add(authority.certificate());
    TestServer server(authority.issue({"localhost"}));
    Program::shared().settings = {{"APIBaseURL", "https://main.example"}, {"APIFallbackHosts", "localhost"}};
    const auto probe = [&] { return start(ReachabilityProbe::probe(server.url("/"), 2s, 3s)); };

    // Any HTTP status proves that the host answered. The 302 points to a host that doesn't exist,
    // so following it would spoil the verdict.
    for (const int status : {302, 500}) {
        server.answer = [status](const Request &) {
            TestAnswer answer{.status = status};
            answer.headers.set("Location", "https://nowhere.example/");
            return answer;
        };
        EXPECT_EQ(await(probe()), ReachabilityVerdict::reachable) << status;
    }
    EXPECT_EQ(APIHosts::shared().currentOrder().first(), "localhost");

    server.answer = [](const Request &) { return TestAnswer{.silent = true}; };
    const auto silent = probe();
    waitUntil([&] { return server.requests.size() == 3; });
    world.advance(2s);
    EXPECT_EQ(await(silent), ReachabilityVerdict::unreachable);

    world.network.path = NetworkPath();
    const auto offline = probe();
    // Without a path the probe holds its request for the 3 s given above, then tries anyway:
    // nothing at 2.9 s, the fourth request at 3.0 s, and the verdict after the 2 s timeout, at 5
    // s.
    world.advance(2.9s);
    EXPECT_EQ(server.requests.size(), 3);
    world.advance(0.1s);
    waitUntil([&] { return server.requests.size() == 4; });
    world.advance(2s);
    EXPECT_EQ(await(offline), ReachabilityVerdict::noNetwork);
}

TEST(ReachabilityTest, ErrorsTellWhoseFaultItIs)
{
    const auto classify = [](auto error) { return ReachabilityProbe::classify(std::make_exception_ptr(error)); };
    EXPECT_EQ(classify(URLError(URLError::NetworkConnectionLost)), ReachabilityVerdict::noNetwork);
    EXPECT_EQ(classify(URLError(URLError::Cancelled)), ReachabilityVerdict::noNetwork);
    EXPECT_EQ(classify(URLError(URLError::TimedOut)), ReachabilityVerdict::unreachable);
    EXPECT_EQ(classify(TimedOut()), ReachabilityVerdict::unreachable);
}
