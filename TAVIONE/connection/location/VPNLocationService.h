#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/time/Clock.h"
#include "Platform/values/Published.h"
#include "TAVIONE/connection/location/ContinentGroup.h"

#include <QObject>

struct VPNEntry;
struct VPNLocationChanged;

/// Posted when the service refused a pick because it assigns this person's location itself.
struct VPNLocationAssignedBySystem {};

/// What the service made of a pick.
struct LocationSelectOutcome {
    /// A refused pick gives way to the earlier choice; an unconfirmed one goes along with the next configuration fetch.
    enum Kind { accepted, refused, unconfirmed };
    Kind kind = unconfirmed;
    bool needsReconnect = false;
    /// The code of a refusal, in lower case.
    QString reason;
};

/// The locations that the service offers, and which of them is chosen. It loads only when somebody asks; moving a
/// running tunnel is LocationSwitchCoordinator's.
class VPNLocationService : public QObject {
    Q_OBJECT

public:
    using Group = std::optional<QString>;

    VPNLocationService();
    static VPNLocationService &shared();

    // The list.
    const QList<VPNLocation> &locations() const { return locations_; }
    const Group &defaultGroup() const { return defaultGroup_; }
    bool isLoading() const { return runningLoads_ > 0; }
    /// The error that the picker shows when there is no usable list.
    std::optional<QString> errorMessage() const;

    /// Starts a load and waits for it. The load goes on when the waiting is cancelled; neither throws.
    Task<> loadLocations(Seconds timeout = 15s);
    /// Waits for the load that is running, or starts one and waits for it. Never throws.
    Task<> joinOrLoadLocations(Seconds timeout = 15s);
    /// Loads now and then, until it is cancelled or the service wants a sign-in.
    Task<> pollWhileScreenShown();
    void forgetList();
    std::optional<QDateTime> cacheDate() const;
    /// How long a list counts as fresh.
    static Seconds staleAfter();
    bool isListStale() const;
    /// Whether the service has named another version of the list than ours.
    bool isLocationCacheOutdated() const;

    std::optional<VPNLocation> location(const Group &group) const;
    std::optional<VPNLocation> assignedLocation() const;
    Group group(const std::optional<QString> &host) const;
    /// The host's group as reports name it; "unknown" or "list_empty" when it has none.
    QString groupLabel(const std::optional<QString> &host) const;
    bool isSelectable(const Group &group) const;
    /// Whether the list has closed the location for everybody, not only for this person or this program.
    bool isOutOfService(const Group &group) const;

    // What the screens show of the list.
    std::optional<QString> displayName(const Group &group) const;
    QList<ContinentGroup> continentGroups() const { return ContinentGroup::of(locations_); }
    /// The location that popover and picker show as current; it follows the running tunnel.
    std::optional<VPNLocation> displayedLocation() const;
    struct Label {
        QString group;
        QString name;
        std::optional<QString> flag;
    };
    /// The name and flag of the tunnel's location; nothing until the tunnel has settled there.
    std::optional<Label> connectedLocationLabel() const;

    // The choice: VPNLocationSelection.cpp
    const Published<Group> &selectedGroup() const { return selectedGroup_; }
    /// The selection, when it is the person's own pick.
    Group explicitSelection() const;
    bool hasSelectableExplicitChoice() const { return isSelectable(explicitSelection()); }
    /// When the person last picked a location, in seconds since 1970.
    std::optional<double> lastExplicitPickAt() const { return lastExplicitPickAt_; }
    /// The choice that was taken back because the location has closed, until the person is told or chooses again. It
    /// outlives the process.
    static Group closedChoice();
    static void noteClosedChoice(const Group &group);
    /// A pick that the service was not told; the next configuration fetch takes it along.
    Group pendingExplicitAssert;
    /// Tells the service of such a pick, also one of an earlier run, or it would move the tunnel away. False when the
    /// service refused it and it was taken back. Never throws.
    Task<bool> tellUntoldPick();
    /// True while the cached configurations are those of the previous location.
    bool configsStaleSinceLocationChange = false;

    void recordSelection(const Group &group);
    /// Tells the service, unless the tunnel carries nothing, and records the pick unless it is refused. Cancelled,
    /// it records nothing and throws TaskCancelled.
    Task<LocationSelectOutcome> selectLocation(Group group, bool zuriruCarriesNothing);
    /// Puts back the choice from before the last pick, and answers it.
    Group rollbackAfterFailedSwitch();
    Task<> restoreServerSelection(Group group);
    void dropExplicitSelection();
    /// Forgets the choice and the one before it, so that the next account starts without any.
    void forgetChoice();
    /// Forgets the node that the service had assigned for the next start.
    static void dropPendingAssignment(const QString &reason);

    /// Reloads the list when a configuration's reply names another location than before.
    void handleLocationChanged(const VPNLocationChanged &change);
    void noteServerMove(const QString &group) const;

Q_SIGNALS:
    void changed();

private:
    Task<> load(Seconds timeout);
    void apply(const VPNLocationsResponse &response);
    QMap<QString, QString> entriesHostGroupMap() const;
    void publishHostGroupMap() const;
    void publishLocationLabels() const;
    std::optional<VPNLocation> runningLocation() const;

    struct Choice {
        Group group;
        bool isExplicit = false;
        std::optional<double> pickAt;
    };
    void loadSelection();
    void choose(const Choice &choice);
    void commitPick(const Group &group);
    void revertSelection(const QString &reason);
    bool isUsable(const QString &group) const;
    void sanitizeSelection();
    void leaveClosedChoice(const Group &next);
    Task<> moveTunnel();
    std::optional<qint64> firstServerId(const Group &group) const;
    Task<VPNLocationSelectResponse> tellService(Group group) const;
    std::optional<QString> takeBackIfRefused(const std::exception_ptr &error);
    Task<> reloadAfterPick();

    QList<VPNLocation> locations_;
    Group defaultGroup_;
    const char *errorKey_ = nullptr;
    int runningLoads_ = 0;
    bool lastLoadUnauthorized_ = false;
    std::optional<Task<>> inFlightLoad_;
    mutable std::optional<std::pair<Seconds, QMap<QString, QString>>> entriesHosts_;

    Published<Group> selectedGroup_;
    std::optional<double> lastExplicitPickAt_;
    std::optional<Choice> selectionBeforeLastPick_;
    TaskOwner tasks_;
};
