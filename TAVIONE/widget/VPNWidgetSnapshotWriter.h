#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "TAVIWidgetCore/lookup/NetworkChangeMonitor.h"

struct GeoResult;

/// Keeps the widget's snapshot as the application sees things: the shown status at once, and the place of the public
/// address soon after each change of status or network. There is a snapshot only while somebody is signed in.
class VPNWidgetSnapshotWriter {
public:
    static VPNWidgetSnapshotWriter &shared();

    /// Begins to follow the status, the network, the account and the language. The launch calls it once the session is
    /// known, since a locked keychain looks like a sign-out, and the consent given, for which the widget waits.
    void install();
    /// Takes back a connect that was announced, and writes nothing more; the program ends.
    void uninstall();
    /// Removes what was written for an account; whoever is signed in afterwards gets a new snapshot.
    void forget();

private:
    Task<> follow();
    void accountChanged();
    void statusChanged();
    void writeStatus();
    void refresh(const QString &reason);
    Task<> lookUp(QString reason);
    void write(const std::optional<GeoResult> &geo);
    bool clearedForNoAccount() const;

    bool didInstall_ = false;
    bool isRefreshing_ = false;
    /// The reason of a refresh that waits for the running one.
    std::optional<QString> nextReason_;
    std::optional<NetworkChangeMonitor> monitor_;
    Timer statusDebounce_;
    Timer repeat_;
    std::vector<Observation> observations_;
    TaskOwner tasks_;
};
