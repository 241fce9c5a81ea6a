#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "TAVICore/connection/Bypass.h"

/// Posted when an account's settings become known, so that there may be a list where there was none.
struct BypassSettingsWereRead {};

/// The one owner of what goes past the tunnel. It keeps settings and catalogue, tells the service of every change,
/// and writes the list that a tunnel reads at its start. Once the person has changed something on this device, its
/// settings count, and the service's are no longer asked for. Until an account's settings were read, nothing is
/// bypassed and nothing can be changed. A change that the service can't take yet is sent again at the next sync, when
/// a tunnel comes up, and when the person signs out.
class BypassSettingsManager : public QObject {
    Q_OBJECT

public:
    /// The limit on the person's own domains, counting those that are switched off.
    static constexpr qsizetype mostDomains = 100;

    static BypassSettingsManager &shared();
    BypassSettingsManager();

    const BypassSettings &settings() const { return settings_; }
    const QList<BypassZone> &availableZones() const { return catalogue_.zones; }
    const QList<BypassSite> &availableSites() const { return catalogue_.sites; }
    /// The domains that the service refused when it last took the settings.
    const QStringList &rejectedDomains() const { return rejectedDomains_; }
    /// Whether the account's settings are known. That lasts until forget(), through restarts and an expired session.
    bool isRead() const { return isRead_; }
    bool canEdit() const;
    bool isSyncing() const { return syncs_ > 0; }
    const std::optional<QString> &syncError() const { return syncError_; }
    /// The running tunnel is known to go by the present settings.
    bool isAppliedInCurrentSession = false;

    /// Loads the stored settings at once, then syncs with the service in the background.
    TaskOwner::Started<void> refresh();
    void loadLocal();
    Task<> sync();
    /// Takes the built-in zones as read: an account that was just made has nothing at the service that could be lost.
    void startNewAccount();
    /// Sends what the service has not taken yet, in place of a request that may hang outside of the tunnel.
    void sendAnew();
    /// Does the same in the name of somebody who is signing out. Nobody needs to wait, but for the program's end.
    void sendLast(const QString &token);
    Task<> sendingLast() const { return farewell_; }
    /// Drops the settings at a sign-out or a change of account. The catalogue stays, and so does the mark that the
    /// account has switched everything off here.
    void forget();

    /// Stores the settings that the person has changed, rewrites the tunnel's list and sends them to the service.
    /// Does nothing unless canEdit().
    void update(BypassSettings settings);
    void toggleZone(const QString &id);
    void toggleSite(const QString &id);
    /// The catalogue's sites, with the chosen ones first.
    QList<BypassSite> orderedSites() const;

    /// The host in what was typed or pasted; may be empty.
    static QString normalizeDomain(const QString &typed);
    bool containsDomain(const QString &domain) const;
    QStringList allDomainsInOrder() const;
    /// The person's own domains, with those that are switched on first.
    QStringList orderedDomains() const;
    /// Adds a domain. Returns false if it is empty or already listed, or if the list is full.
    bool addDomain(const QString &typed);
    /// Replaces a domain. Returns false if `old` is not listed, or the new one has no dot or would be a duplicate.
    bool replaceDomain(const QString &old, const QString &typed);
    void removeDomain(const QString &domain);
    void toggleDomain(const QString &domain);

    QStringList directAccessDomains() const;

Q_SIGNALS:
    void changed();

private:
    Task<> pull();
    void take(const BypassSettings &answer);
    bool hasChangeToSend() const;
    void send();
    Task<> push();
    void reconcile(const BypassSettings &sent, const BypassSettings &stored);
    void saveLocal() const;
    void writeDirectAccessFile() const;

    BypassSettings settings_;
    bool isRead_ = false;
    BypassCatalog catalogue_;
    QStringList rejectedDomains_;
    int syncs_ = 0;
    std::optional<QString> syncError_;
    Task<> pushing_;
    /// What sendLast() has sent, and the id of the account that it was for.
    Task<> farewell_;
    QString leaver_;
    TaskOwner pushes_;
    TaskOwner tasks_;
};
