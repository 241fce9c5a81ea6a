#pragma once

#include "Platform/values/Observation.h"

#include <QObject>

/// From time to time asks a guest to add a way to sign in, without which the account is lost with the device.
class GuestLinkPrompt : public QObject {
public:
    static GuestLinkPrompt &shared();
    GuestLinkPrompt();

    /// Shows the prompt if it is due. It waits until the launch has decided and the panel is closed, and without a tray
    /// for another window, since closing the only one would end the program.
    void maybeShow(const QString &reason);

private:
    std::optional<QString> waiting_;
    Observation account_;
};
