#pragma once

#include "Platform/texts/PlainAddress.h"

#include <QQuickItem>

/// Remembers which item had the focus and how it got it, so that a focus ring returns only where one showed.
struct FocusMark {
    Q_GADGET
    QML_VALUE_TYPE(focusMark)

public:
    QPointer<QQuickItem> item;
    QVariant reason;
};

/// What components need for the keyboard, and markup alone can't do.
class Keyboard : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON

public:
    /// Offers a key that nobody took to the ScrollAreas and LazyLists shown in a window or layer; true when one took
    /// it.
    Q_INVOKABLE static bool scroll(QQuickItem *within, int key);
    /// Lets Tab go through the children from the top down.
    Q_INVOKABLE static void orderByPlace(QQuickItem *parent);
    /// Notes where the focus is in the item's window, for restore().
    Q_INVOKABLE static FocusMark mark(QQuickItem *item);
    Q_INVOKABLE static void restore(const QVariant &mark);
    /// What has the focus of a scope and of those within. It keeps it while it is disabled.
    Q_INVOKABLE static QQuickItem *focusedIn(QQuickItem *scope);
    /// The text of a field with the word that an input method still holds, or a button would wait for that word.
    Q_INVOKABLE static QString writtenIn(const QQuickItem *field);
    Q_INVOKABLE static QString plainAddress(const QString &text) { return ::plainAddress(text); }
    Q_INVOKABLE static bool isWithin(QQuickItem *item, QQuickItem *around) { return around->isAncestorOf(item); }
};
