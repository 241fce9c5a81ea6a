#pragma once

#include "Platform/testing/TestWorld.h"

#include <QQuickItem>
#include <QQuickView>

/// Markup in a window of its own, and the hands of a person: keys and clicks. Items are found by
/// their objectName.
class Scene {
public:
    explicit Scene(const QByteArray &markup, QSize size = {420, 640});

    QObject *object(const QString &name) const;
    QQuickItem *item(const QString &name) const { return qobject_cast<QQuickItem *>(object(name)); }
    QVariant value(const char *property) const { return view_.rootObject()->property(property); }
    void set(const char *property, const QVariant &value);

    void press(Qt::Key key, Qt::KeyboardModifiers modifiers = Qt::NoModifier);
    void click(const QString &name);
    void click(QPoint place);

    /// The objectName of what has the keyboard, or of the nearest named item around it.
    QString focus() const;
    /// What Tab reaches from here, in order, until it comes round.
    QStringList tabRound();

    QQuickView &view() { return view_; }
    TestWorld &world() { return world_; }

private:
    TestWorld world_;
    QQuickView view_;
};
