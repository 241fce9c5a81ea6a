#pragma once

#include "Platform/testing/TestWorld.h"
#include "TAVIUIKit/testing/Hands.h"

#include <QQuickView>

/// A piece of markup in a world and a window of its own, with a person's hands on it. QtQuick and TAVIUIKit are
/// imported; the markup may begin with more imports.
class Scene : public Hands {
public:
    explicit Scene(const QByteArray &markup, QSize size = {420, 640});

    /// Reads a property of the outermost item.
    QVariant value(const char *property) const { return view_.rootObject()->property(property); }
    void set(const char *property, const QVariant &value);

    QQuickView &view() { return view_; }
    TestWorld &world() { return world_; }

private:
    TestWorld world_;
    QQuickView view_;
};
