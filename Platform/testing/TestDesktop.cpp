/*
 * Follows each opened loopback link by one request, without taking the redirect, and reports its
 * Location; other links stay as they are.
 */
#include "Platform/testing/TestDesktop.h"

#include "Platform/http/Session.h"
#include "Platform/testing/TestWorld.h"

QStringList TestDesktop::takeVisited()
{
    Session browser({.followsRedirects = false});
    auto places = std::exchange(opened, {});
    for (auto &place : places) {
        if (place.startsWith("http://127.0.0.1:"))
            place = await(browser.send({.url = place})).headers.value("Location");
    }
    return places;
}
