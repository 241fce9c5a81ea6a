#pragma once

#include "Platform/tasks/TaskQueue.h"
#include "TAVICore/protection/SafariContentRules.h"

struct SafariRulesFetch;

/// The application's side of the content blocker: fetches the service's rules, writes the two lists, and keeps the
/// browser up to date with them. Only the main brand has one; for the others nothing here does anything.
class SafariBlockerModel : public QObject {
    Q_OBJECT
public:
    using Blocker = SafariContentRules::Blocker;
    enum class Status { on, off, partialAds, partialTrackers, nothing, failed };

    static SafariBlockerModel &shared();
    /// Whether the brand has a content blocker and the desktop has a browser for it.
    static bool isOffered();

    /// Whether the list is on in the browser; unknown until the browser has been asked.
    std::optional<bool> isOn(Blocker blocker) const { return blocker == Blocker::ads ? adsOn_ : trackersOn_; }
    /// Whether the list is on there, and holds anything: the protection may have its whole kind off.
    bool blocks(Blocker blocker) const;
    /// When the lists were last written, in seconds since 1970.
    std::optional<double> appliedAt() const;
    bool failed() const;
    /// Whether a refresh is running.
    bool busy() const { return busy_; }
    Status status() const;
    QString statusLine() const;

    /// Fetches the rules and applies them. Unless forced, it skips the fetch while they are under six hours old.
    TaskOwner::Started<void> refresh(bool force);
    /// Writes the lists. Unless forced, it leaves lists that are up to date.
    TaskOwner::Started<void> apply(bool force);
    /// Takes the person's sites out of the lists, and forgets at once what those were made of.
    void forget();
    /// Switches a list on or off in the browser's settings. Call it only when the person asks for it.
    TaskOwner::Started<void> setEnabled(Blocker blocker, bool isOn);
    void refreshEnabledState();

Q_SIGNALS:
    void changed();

private:
    Task<> fetchRules(bool force);
    Task<> store(SafariRulesFetch fetched);
    Task<> rebuild(bool force);
    Task<bool> reloadBrowser();
    QString signature(const std::optional<DNSProtectionZuriruRules::Rules> &tunnel) const;
    void finish(bool success);

    std::optional<bool> adsOn_;
    std::optional<bool> trackersOn_;
    bool busy_ = false;
    /// The first rules have not arrived: the lists are written, but block nothing.
    bool lacksRules_ = false;
    /// Runs all work on the files and the browser, one task at a time.
    TaskQueue work_;
    TaskOwner tasks_;
};
