#pragma once

#include "Platform/values/Observation.h"
#include "TAVIUIKit/UIKit.h"

/// From time to time asks a guest to add a way to sign in, without which the account is lost with the device.
class GuestLinkPrompt : public QObject {
    Q_OBJECT
public:
    static GuestLinkPrompt &shared();
    GuestLinkPrompt();

    /// Shows the prompt if it is due. It waits until the launch has decided and the panel is closed, and without a tray
    /// for another window, since closing the only one would end the program.
    void maybeShow(const QString &reason);
    /// Lets the prompt give way to the main window, if it is the only one.
    Q_INVOKABLE void close();
    /// Closes it until it is due again, also for whoever has asked for a code there.
    Q_INVOKABLE void skip();

private:
    void closeIfSafe();

    std::optional<QString> waiting_;
    Observation account_;
};

struct GuestLinkPromptInMarkup {
    Q_GADGET
    QML_FOREIGN(GuestLinkPrompt)
    QML_NAMED_ELEMENT(GuestLinkPrompt)
    QML_SINGLETON

public:
    static GuestLinkPrompt *create(QQmlEngine *, QJSEngine *) { return sharedWithMarkup<GuestLinkPrompt>(); }
};
