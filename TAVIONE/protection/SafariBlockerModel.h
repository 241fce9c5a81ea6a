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
    enum class Status { on, off, partialAds, partialTrackers, failed };

    static SafariBlockerModel &shared();
    /// Whether the person has any use for it: the brand has it, and the desktop a browser for it.
    static bool isOffered();

    /// Unknown until the browser has been asked.
    std::optional<bool> isOn(Blocker blocker) const { return blocker == Blocker::ads ? adsOn_ : trackersOn_; }
    /// When the lists were last written, in seconds since 1970.
    std::optional<double> appliedAt() const;
    bool failed() const;
    /// A refresh is running.
    bool busy() const { return busy_; }
    Status status() const;
    QString statusLine() const;

    /// Fetches the rules, unforced only when they are six hours old, and applies them.
    TaskOwner::Started<void> refresh(bool force);
    /// Writes the lists, unforced only when something that they are made of has changed.
    TaskOwner::Started<void> apply(bool force);
    /// For the person's press alone: this changes the settings of their browser.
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
    /// All that touches the files or the browser.
    TaskQueue work_;
    TaskOwner tasks_;
};
