#pragma once

#include "DevService/DevService.h"
#include "Gallery/Look.h"
#include "TAVICore/account/SignInAPI.h"
#include "TAVICore/api/APIClient.h"

/// The ground of states that need the stand-in for the service, and a person who is signed in there.
class SignedIn : public testing::Test {
protected:
    SignedIn() { APIClient::shared().saveAuthToken(await(api::authWithDevice("0B7F3E52", "PC", "macos")).token); }
    ~SignedIn() override { TaskOwner::endEverything(); }

    TestWorld world;
    DevService service;
};
