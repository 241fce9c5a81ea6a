#pragma once

#include "Platform/testing/TestServer.h"
#include "Platform/testing/TestWorld.h"
#include "Platform/trust/Trust.h"
#include "Platform/trust/TrustRoots.h"
#include "TAVICore/api/APIClient.h"
#include "TAVICore/api/APIError.h"
#include "TAVICore/testing/DocumentSigner.h"

#include <gtest/gtest.h>

/// The ground of tests that talk to the service: a server in its place, which answers as the test says.
class ServiceTest : public testing::Test {
protected:
    ServiceTest()
    {
        TrustRoots::shared().add(authority.certificate());
        auto &settings = Program::shared().settings;
        settings["APIBaseURL"] = service.url("/api/mobile", "api.example");
        settings["APIOrigin"] = service.url("", "api.example");
        settings["APIKeyPins"] = QJsonArray{QString::fromLatin1(publicKeyPin(authority.certificate()))};
        for (const auto *host : {"api.example", "second.example", "stranger.example"})
            world.network.names[host] = {QHostAddress::LocalHost};
    }

    /// What a call fails with, if it does.
    template <class T> static std::optional<APIError> errorOf(Task<T> call)
    {
        try {
            await(std::move(call));
        } catch (const APIError &error) {
            return error;
        }
        return std::nullopt;
    }

    TestWorld world;
    const DocumentSigner signer;
    const TestAuthority authority;
    TestServer service{authority.issue({"api.example", "second.example", "stranger.example"})};
    APIClient &api = APIClient::shared();
};
