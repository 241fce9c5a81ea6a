#pragma once

#include <QObject>

/// From time to time asks a guest to add a way to sign in, without which the account is lost with the device.
class GuestLinkPrompt : public QObject {
public:
    static GuestLinkPrompt &shared();
    GuestLinkPrompt();

    /// Shows the prompt if it is due. While the panel is open, it waits for the panel to close.
    void maybeShow(const QString &reason);

private:
    std::optional<QString> waiting_;
};
