#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/values/Published.h"
#include "TAVIUIKit/messages/SystemMessage.h"

#include <QObject>

/// Looks for a newer version when the person asks, in the About tab or at the update prompt. It downloads and installs
/// nothing. When the window closes from which it was asked, the check ends, and its card goes: it would cover the next
/// window.
class Updater : public QObject {
public:
    static Updater &shared();

    /// False while a check runs.
    const Published<bool> &canCheckForUpdates = canCheck_;
    /// Whether a card of this class is up. The offers of an update, which would cover it, step aside meanwhile.
    const Published<bool> &isTelling = isTelling_;

    /// Asks the service anew. Opens the brand's website if there is a newer version; otherwise a card says that there
    /// is none, or that the service couldn't be asked.
    void checkForUpdates();
    /// Opens the brand's website, since the application can't update itself. Where no browser opens, a card names it.
    void openStore();

private:
    void listen();
    void takeBack();
    Task<> check();
    void openWebsite();
    void tell(SystemMessage::Kind kind, const QString &title, const QString &message);

    Published<bool> canCheck_{true};
    Published<bool> isTelling_;
    /// To the window from which the last question came.
    QMetaObject::Connection asker_;
    TaskOwner tasks_;
};
