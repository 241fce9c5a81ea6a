#pragma once

#include "Platform/texts/Texts.h"
#include "TAVICore/account/SignInAPI.h"
#include "TAVICore/api/APIClient.h"
#include "TAVIONE/shell/Interface.h"
#include "TAVIONE/signin/AccountData.h"
#include "TAVIONE/tests/ConnectionTest.h"
#include "TAVIUIKit/testing/Hands.h"

#include <QQuickView>

/// The connection's ground, with one page in a window of its own.
class PageFixture : public ConnectionTest {
protected:
    /// Opens the page in a new window, which replaces any earlier one.
    Hands open(const QString &page, const QVariantMap &properties = {})
    {
        window.emplace(&Interface::shared(), nullptr);
        window->resize(640, 720);
        showPage(*window, page, {}, properties);
        return Hands(*window);
    }

    /// Waits until the service has had `times` requests for the path.
    void waitUntilAsked(const QString &path, int times = 1)
    {
        waitUntil([&] { return service.asked(path) >= times; });
    }

    static void switchAccount()
    {
        APIClient::shared().saveAuthToken(await(api::authWithDevice("5D1E77A0-2C4B-4F19", "Other", "macos")).token);
        forgetAccountData();
    }

    std::optional<QQuickView> window;
};
