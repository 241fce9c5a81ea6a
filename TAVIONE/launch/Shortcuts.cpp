/*
 * Catches key presses for the whole application before they reach the content of a window, and
 * turns three Ctrl combinations into quitting, closing and opening the settings.
 */
#include "TAVIONE/launch/Shortcuts.h"

#include "Platform/desktop/Quitting.h"
#include "TAVIONE/firstrun/FirstRunCoordinator.h"

#include <QKeyEvent>

Shortcuts::Shortcuts()
{
    qApp->installEventFilter(this);
}

bool Shortcuts::eventFilter(QObject *object, QEvent *event)
{
    // Only the delivery to the window itself counts, not one to an object inside it.
    if (event->type() != QEvent::KeyPress || !object->isWindowType())
        return false;
    const auto &press = static_cast<QKeyEvent &>(*event);
    // The match is exact, so Ctrl+Shift+W passes through, and holding a key down acts only once.
    if (press.modifiers() != Qt::ControlModifier || press.isAutoRepeat())
        return false;
    switch (press.key()) {
    case Qt::Key_Q:
        Quitting::shared().request();
        return true;
    case Qt::Key_W:
        // Not while the window is busy with this key.
        QMetaObject::invokeMethod(object, qobject_cast<PanelWindow *>(object) ? "hide" : "close", Qt::QueuedConnection);
        return true;
    case Qt::Key_Comma:
        FirstRunCoordinator::shared().open(MacWindowManager::Settings);
        return true;
    default:
        return false;
    }
}
