#pragma once

#include "Platform/tasks/TaskQueue.h"
#include "TAVICore/protection/DNSBlockedSitesStore.h"
#include "TAVICore/protection/DNSProtectionState.h"
#include "TAVIONE/protection/ProtectionReconnect.h"

/// Tells of a site that has just been allowed or blocked, and how to take that back.
struct ProtectionToast {
    QString title;
    QString domain;
    std::function<void()> undo;
};

/// The account's DNS protection as the service last told it, and the person's changes to it. Each new state is handed
/// on to the tunnel and the content blocker. Requests go out one after another, so that the latest change wins, wait
/// while the tunnel takes new rules, and go on when the page that asked for them is closed.
class DNSProtectionModel : public QObject {
    Q_OBJECT
public:
    using Kind = DNSProtectionCategory;
    enum class ExceptionResult { ok, invalid, duplicate, limit, failed };

    static DNSProtectionModel &shared();
    DNSProtectionModel();

    /// Reads the blocked sites, and asks the service for the state unless a load is under way. A tunnel that
    /// runs on other rules than those that come is reconnected.
    TaskOwner::Started<void> load();
    /// Gives up all requests, and loads: for when they were made for another session, or hang outside the tunnel.
    TaskOwner::Started<void> loadAnew();
    /// Reconnects if the service has other DNS servers or rules than the tunnel.
    void reconnect() { reconnect_.now(); }
    /// Reconnects in a moment, if the person's tunnel runs on other rules than the stored ones.
    void reconnectIfBehind() { reconnect_.ifBehind(); }
    /// Leaves nothing of the account's protection, here or in any store.
    void forget();

    /// The state as the service last told it; before its first answer, the copy stored by an earlier run.
    const std::optional<DNSProtectionState> &state() const { return state_; }
    bool isLoading() const { return isLoading_; }
    /// Tells the person why the last request failed; the next successful request clears it.
    const std::optional<QString> &lastError() const { return lastError_; }
    /// Whether anything can be changed.
    bool isAvailable() const { return state_ && state_->available; }
    /// Whether the service has countries and exceptions.
    bool showsV2() const { return state_ && state_->hasV2(); }
    bool reapplying() const { return reconnect_.isUnderWay; }
    /// This device's last seven days, today last. Each count is the larger of the device's and the service's.
    QList<DNSProtectionDay> days() const;
    /// The same by country, for ads and trackers.
    DNSProtectionByCountry byCountry() const;

    // Switches show what the person asked for until the service has answered. A failure is told in a message.

    bool isOn(Kind kind) const;
    /// Whether the category filters now.
    bool isActive(Kind kind) const { return state_ && state_->isActive(kind); }
    void toggle(Kind kind, bool on);

    QList<DNSProtectionCountry> countryList() const;
    bool countryBlocks(Kind kind, const QString &country) const;
    void setCountry(Kind kind, const QString &country, bool on);
    QString countriesSummary() const;

    // What the tunnel has blocked.

    const QList<DNSBlockedSite> &blockedSites() const { return blockedSites_; }
    qint64 blockedSitesToday() const;
    DNSProtectionCodeTable codeTable() const;
    void readBlockedSites();
    void clearBlockedSites();

    // Sites on which ads and trackers pass.

    QList<DNSProtectionException> exceptions() const;
    bool isAtExceptionsLimit() const;
    /// Whether this domain or one above it has an exception.
    bool hasException(const QString &domain) const;
    bool exceptionBusy() const { return openExceptions_ > 0; }
    TaskOwner::Started<ExceptionResult> addException(const QString &typed);
    /// Adds an exception for the site, and tells of it in a toast.
    TaskOwner::Started<ExceptionResult> allowSite(const QString &domain);
    /// Deletes the exception, and tells of it in a toast.
    void deleteException(const DNSProtectionException &exception);
    /// Words the result for the person; the text is empty for `ok`.
    static QString explain(ExceptionResult result);

    const std::optional<ProtectionToast> &toast() const { return toast_; }
    void undoToast();

Q_SIGNALS:
    void changed();

private:
    /// How a request ended. It is neither taken nor failed when the account has changed meanwhile.
    struct Answer {
        bool isTaken = false;
        std::exception_ptr error;
    };
    struct Wish {
        bool on = false;
        int openRequests = 0;
    };

    static QString today();
    static QString language();
    static void tellOfFailure(const QString &why);

    void dropRequests();
    Task<Answer> ask(Task<DNSProtectionState> request);
    /// Queues the request, applies its answer, and tells the person when it fails.
    Task<bool> askToChange(Task<DNSProtectionState> request);
    void apply(const DNSProtectionState &state);
    void setState(const std::optional<DNSProtectionState> &state);
    void switchOver(const QString &key, bool on, const DNSProtectionChange &change, std::function<void()> whenTaken);

    Task<ExceptionResult> add(QString typed, bool ads = true, bool trackers = true);
    Task<bool> remove(QString domain);
    void countOpenExceptions(int more);
    void setToast(std::optional<ProtectionToast> toast);

    std::optional<DNSProtectionState> state_;
    QSet<QString> exceptedDomains_;
    QSet<QString> exceptedNames_;
    bool isLoading_ = false;
    TaskOwner::Started<void> loading_;
    std::optional<QString> lastError_;
    /// The switches that await an answer, keyed by category ("ads") or by category and country ("ads.de").
    QHash<QString, Wish> wishes_;
    int openExceptions_ = 0;
    QList<DNSBlockedSite> blockedSites_;
    std::optional<ProtectionToast> toast_;
    Timer toastEnd_;
    TaskQueue requests_;
    ProtectionReconnect reconnect_{requests_};
    Observation reconnecting_;
    TaskOwner reading_;
    TaskOwner tasks_;
};
