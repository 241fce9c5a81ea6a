#include "TAVIUIKit/navigation/Keyboard.h"

#include <QQuickWindow>

bool Keyboard::scroll(QQuickItem *within, int key)
{
    if (!within->isVisible())
        return false;
    QVariant taken;
    if (within->metaObject()->indexOfMethod("scrollByKey(QVariant)") >= 0)
        QMetaObject::invokeMethod(within, "scrollByKey", Q_RETURN_ARG(QVariant, taken), Q_ARG(QVariant, key));
    return taken.toBool()
        || std::ranges::any_of(within->childItems(), [key](auto *child) { return scroll(child, key); });
}

void Keyboard::orderByPlace(QQuickItem *parent)
{
    auto children = parent->childItems();
    if (std::ranges::is_sorted(children, {}, &QQuickItem::y))
        return;
    std::ranges::sort(children, {}, &QQuickItem::y);
    for (int i = 1; i < children.size(); ++i)
        children[i]->stackAfter(children[i - 1]);
}

QQuickItem *Keyboard::focusedIn(QQuickItem *scope)
{
    auto *focused = scope->scopedFocusItem();
    while (focused && focused->scopedFocusItem())
        focused = focused->scopedFocusItem();
    return focused;
}

QString Keyboard::writtenIn(const QQuickItem *field)
{
    const int cursor = field->property("cursorPosition").toInt();
    return field->property("text").toString().insert(cursor, field->property("preeditText").toString());
}

FocusMark Keyboard::mark(QQuickItem *item)
{
    auto *focused = item->window() ? item->window()->activeFocusItem() : nullptr;
    return {focused, focused ? focused->property("focusReason") : QVariant()};
}

void Keyboard::restore(const QVariant &mark)
{
    const auto [item, reason] = mark.value<FocusMark>();
    if (!item)
        return;
    item->forceActiveFocus();
    if (reason.isValid())
        item->setProperty("focusReason", reason);
}
