#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "TAVICore/connection/Bypass.h"

/// The one owner of what goes past the tunnel. It keeps settings and catalogue, tells the service of every change,
/// and writes the list that a tunnel reads at its start. Once the person has changed something on this device, its
/// settings count, and the service's are no longer asked for.
class BypassSettingsManager : public QObject {
    Q_OBJECT

public:
    /// Those that are switched off included.
    static constexpr qsizetype mostDomains = 100;

    static BypassSettingsManager &shared();
    BypassSettingsManager();

    const BypassSettings &settings() const { return settings_; }
    const QList<BypassZone> &availableZones() const { return catalogue_.zones; }
    const QList<BypassSite> &availableSites() const { return catalogue_.sites; }
    /// What the service refused when it last took the settings.
    const QStringList &rejectedDomains() const { return rejectedDomains_; }
    bool isSyncing() const { return syncs_ > 0; }
    const std::optional<QString> &syncError() const { return syncError_; }
    /// The running tunnel is known to go by the present settings.
    bool isAppliedInCurrentSession = false;

    /// For whoever comes on screen: loadLocal() at once, and sync() behind it.
    void refresh();
    void loadLocal();
    Task<> sync();
    /// For a sign-out or a change of account. The catalogue stays.
    void forget();

    /// Every change by the person ends here.
    void update(BypassSettings settings);
    void toggleZone(const QString &id);
    void toggleSite(const QString &id);
    /// The chosen ones first.
    QList<BypassSite> orderedSites() const;

    /// The host in what was typed or pasted; may be empty.
    static QString normalizeDomain(const QString &typed);
    bool containsDomain(const QString &domain) const;
    QStringList allDomainsInOrder() const;
    /// The same, with those in front that are switched on.
    QStringList orderedDomains() const;
    /// Both are false when they refuse.
    bool addDomain(const QString &typed);
    bool replaceDomain(const QString &old, const QString &typed);
    void removeDomain(const QString &domain);
    void toggleDomain(const QString &domain);

    QStringList directAccessDomains() const;

Q_SIGNALS:
    void changed();

private:
    Task<> pull();
    Task<> push();
    void reconcile(const BypassSettings &sent, const BypassSettings &stored);
    void saveLocal() const;
    void writeDirectAccessFile() const;

    BypassSettings settings_;
    BypassCatalog catalogue_;
    QStringList rejectedDomains_;
    int syncs_ = 0;
    std::optional<QString> syncError_;
    bool isPushing_ = false;
    bool owesPush_ = false;
    TaskOwner tasks_;
};
