// The sites on which ads and trackers pass, and the toasts that tell of them.

#include "TAVIONE/protection/DNSProtectionModel.h"

#include "Platform/texts/Texts.h"
#include "TAVICore/api/APIError.h"
#include "TAVICore/api/UserFacingError.h"
#include "TAVICore/events/ClientEventQueue.h"
#include "TAVICore/protection/CoveringDomain.h"
#include "TAVICore/protection/DNSProtectionDomainInput.h"
#include "TAVICore/protection/ProtectionAPI.h"
#include "TAVICore/tunnel/EncodedName.h"

using Result = DNSProtectionModel::ExceptionResult;

// Applies when the state names no limit of its own.
static constexpr qint64 usualLimit = 200;
static constexpr auto toastTime = 4s;

static void trackException(const QString &what)
{
    ClientEventQueue::shared().track({.event = "dns_protection_exception", .state = what, .result = "ok"});
}

static Result resultOfFailure(const std::exception_ptr &error)
{
    // An error that did not come as a server error leaves the status empty, which equals neither
    // 400 nor 409 and so ends as failed.
    const auto refusal = errorAs<APIError>(error);
    const auto status = refusal && refusal->kind == APIError::ServerError ? refusal->httpStatusCode : std::nullopt;
    return status == 400 ? Result::invalid : status == 409 ? Result::limit : Result::failed;
}

QList<DNSProtectionException> DNSProtectionModel::exceptions() const
{
    return state_ && state_->exceptions ? *state_->exceptions : QList<DNSProtectionException>();
}

bool DNSProtectionModel::isAtExceptionsLimit() const
{
    // With the usual limit the list is full at 200 entries, and the next one is refused.
    return state_ && exceptions().size() >= state_->exceptionsLimit.value_or(usualLimit);
}

bool DNSProtectionModel::hasException(const QString &domain) const
{
    const auto name = domain.toLower();
    // The display name must match as a whole; domains above it are looked for among the encoded
    // ones.
    return exceptedNames_.contains(name) || coveringDomain(name, exceptedDomains_);
}

TaskOwner::Started<Result> DNSProtectionModel::addException(const QString &typed)
{
    return tasks_.start(add(typed));
}

TaskOwner::Started<Result> DNSProtectionModel::allowSite(const QString &domain)
{
    return tasks_.start([this, domain]() -> Task<Result> {
        // When this gives ok, apply() has already rebuilt exceptedDomains_, so the search below
        // sees the new exception.
        if (const auto result = co_await add(domain); result != Result::ok)
            co_return result;
        ProtectionToast toast{localized("protection_toast_added"), domain};
        // The exception in the state can be for a domain above the given one. The toast then names
        // that exception, and undo removes it rather than the site. If none is found, the toast
        // has no undo.
        if (const auto covering = coveringDomain(domain, exceptedDomains_)) {
            const auto all = exceptions();
            const auto encoded = [](const DNSProtectionException &exception) { return encodedName(exception.domain); };
            // There is a match to dereference, because the set and the list come from the same
            // state and nothing is awaited between the two reads.
            const auto exception = *std::ranges::find(all, *covering, encoded);
            toast.domain = exception.display;
            toast.undo = [this, exception] { tasks_.start(remove(exception.domain)); };
        }
        setToast(toast);
        co_return Result::ok;
    });
}

void DNSProtectionModel::deleteException(const DNSProtectionException &exception)
{
    if (!isAvailable())
        return;
    // Holds a copy of the exception, as it runs after the original has left the state, and gives
    // back its ads and trackers settings. A duplicate is no failure here: the exception is there
    // again.
    const auto restore = [this, exception]() -> Task<> {
        const auto result = co_await add(exception.domain, exception.ads, exception.trackers);
        if (result != Result::ok && result != Result::duplicate)
            tellOfFailure(explain(result));
    };
    tasks_.start([this, exception, restore]() -> Task<> {
        // No message is needed at this point, since remove() goes through askToChange(), which
        // tells of a failure.
        if (!co_await remove(exception.domain))
            co_return;
        trackException("delete");
        setToast(ProtectionToast{localized("protection_toast_removed"), exception.display,
                                 [this, restore] { tasks_.start(restore); }});
    });
}

Task<Result> DNSProtectionModel::add(QString typed, bool ads, bool trackers)
{
    if (!isAvailable())
        co_return Result::failed;
    const auto domain = DNSProtectionDomainInput::normalize(typed);
    if (!domain)
        co_return Result::invalid;
    // Compares the exact name, so a subdomain of an excepted domain can still be added. Standing
    // before the limit, it reports a repeated entry as a duplicate even when the list is full.
    if (exceptedDomains_.contains(encodedName(*domain)) || exceptedNames_.contains(*domain))
        co_return Result::duplicate;
    if (isAtExceptionsLimit())
        co_return Result::limit;

    // Raised before the wait and lowered after it, so that exceptionBusy() holds as long as the
    // request is open.
    countOpenExceptions(+1);
    const DNSProtectionExceptionBody body{*domain, ads, trackers, "mac", today()};
    // Uses ask() instead of askToChange(), because the caller gets the reason as a result and
    // words it itself.
    const auto answer = co_await ask(api::addDNSProtectionException(body, language()));
    // An invalid domain or a reached limit is the caller's to explain; other failures are also
    // kept as the last error.
    if (answer.error && resultOfFailure(answer.error) == Result::failed)
        lastError_ = UserFacingError::message(answer.error);
    countOpenExceptions(-1);
    if (!answer.isTaken)
        co_return resultOfFailure(answer.error);
    trackException("add");
    reconnect_.soon();
    co_return Result::ok;
}

Task<bool> DNSProtectionModel::remove(QString domain)
{
    countOpenExceptions(+1);
    const bool isTaken = co_await askToChange(api::deleteDNSProtectionException(domain, today(), language()));
    countOpenExceptions(-1);
    if (isTaken)
        reconnect_.soon();
    co_return isTaken;
}

void DNSProtectionModel::countOpenExceptions(int more)
{
    openExceptions_ += more;
    Q_EMIT changed();
}

QString DNSProtectionModel::explain(ExceptionResult result)
{
    // In the order of ExceptionResult, which serves as the index: duplicate is 2 and finds
    // "protection_exc_dup". A new result needs its key at the same place. The first entry just
    // fills the place of ok.
    static constexpr std::array keys = {"", textKey("protection_exc_err"), textKey("protection_exc_dup"),
                                        textKey("protection_exc_limit"), textKey("protection_exc_failed")};
    return result == Result::ok ? QString() : localized(keys[size_t(result)]);
}

void DNSProtectionModel::undoToast()
{
    // Called before the toast is cleared, because the function lives inside it.
    if (toast_ && toast_->undo)
        toast_->undo();
    setToast(std::nullopt);
}

void DNSProtectionModel::setToast(std::optional<ProtectionToast> toast)
{
    toast_ = std::move(toast);
    // Storing a new timer replaces the one of the toast before, so that each toast gets its full
    // four seconds.
    toastEnd_ = toast_ ? Clock::shared().after(toastTime, [this] { setToast(std::nullopt); }) : Timer();
    Q_EMIT changed();
}
