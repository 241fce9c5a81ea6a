#pragma once

#include <QObject>

/// From time to time asks a guest to add a way to sign in, without which the account is lost with the device.
class GuestLinkPrompt : public QObject {
public:
    static GuestLinkPrompt &shared();
    GuestLinkPrompt();

    /// Never in place of the panel that the person has just opened: it waits until that has closed.
    void maybeShow(const QString &reason);

private:
    std::optional<QString> waiting_;
};
