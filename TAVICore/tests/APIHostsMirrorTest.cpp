/*
 * Checks that the mirror's signed host list is fetched at most once an interval, even after a
 * failure, and that a good list reaches the shared signed hosts. One server and the test clock
 * carry the whole run.
 */
#include "TAVICore/hosts/APIHostsMirror.h"
#include "Platform/testing/TestServer.h"
#include "Platform/testing/TestWorld.h"
#include "Platform/trust/TrustRoots.h"
#include "TAVICore/hosts/SignedAPIHosts.h"
#include "TAVICore/testing/DocumentSigner.h"

#include <gtest/gtest.h>

TEST(APIHostsMirrorTest, FetchesOnceAnIntervalWhateverComesOfIt)
{
    TestWorld world;
    const DocumentSigner signer;
    const TestAuthority authority;
    TrustRoots::shared().add(authority.certificate());
    TestServer server(authority.issue({"localhost"}));
    Program::shared().settings["APIHostsMirror"] = server.url("/api-hosts.json");
    auto &mirror = APIHostsMirror::shared();

    server.answer = [](const Request &) { return TestAnswer{.status = 404}; };
    const auto first = start(mirror.refresh(3600s));
    // An interval of zero would make a new fetch due at once, but this call joins the one started
    // above. The next call finds the 404 counted as an attempt, so there is still one request.
    await(mirror.refresh(0s)); // one is under way
    await(first);
    await(mirror.refresh(3600s));
    EXPECT_EQ(server.requests.size(), 1);
    EXPECT_EQ(server.requests.first().url, "/api-hosts.json");

    auto body = signer.envelope({{"purpose", "tavi-api-hosts"},
                                 {"v", 1},
                                 {"expires", TestClock::start + 1e6},
                                 {"hosts", QJsonArray{QJsonObject{{"host", "a.example"}}}}});
    server.answer = [&](const Request &) { return TestAnswer{.body = body}; };
    world.advance(3600s);
    await(mirror.refresh(3600s));
    EXPECT_EQ(SignedAPIHosts::shared().sourceOf("a.example"), "mirror");

    // The clock was set back: the last time lies in the future.
    world.clock.jump(-100s);
    // The time since the last fetch is now negative. It must count as due, or the mirror would
    // stay unused until the clock had caught up. This is the third request.
    await(mirror.refresh(3600s));
    EXPECT_EQ(server.requests.size(), 3);
}
