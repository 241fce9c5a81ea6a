#pragma once

// What the files in states/ draw with. A state is a test that sets up its world and then looks at a window:
//
//     TEST(Panel, Connected)
//     {
//         const TestWorld world;
//         VPNManager::shared().setStatus(VPNStatus::connected);
//         look(MacWindowManager::shared().panel());
//     }

#include "Platform/testing/TestWorld.h"
#include "TAVIONE/shell/MacWindowManager.h"
#include "TAVIUIKit/testing/Hands.h"

#include <gtest/gtest.h>

/// Draws the window in both looks, to build/look/Panel-Connected-dark.png and …-light.png. A state that looks more than
/// once names each `step`. Complaints of the markup and an empty picture fail the test.
void look(QQuickWindow &window, const QString &step = {});

/// A type of the markup, from TAVIONE or TAVIUIKit, as it stands in one of the application's windows.
class Page : public QQuickView {
public:
    explicit Page(const QString &type, const QVariantMap &properties = {}, QSize size = {480, 640});
};
inline void look(Page &&page, const QString &step = {})
{
    look(page, step);
}

/// Gives the world a session that no service knows: without one, panel and main window give way to the sign-in.
void holdSession();

/// Lets the interface speak a language, and read from its side.
void speak(const QString &language);

/// What the command line asks of all pictures.
struct Wishes {
    QSize size;
    QString language;
    /// Draws at once, and keeps nothing.
    bool onlyCheck = false;
};
inline Wishes wishes;
