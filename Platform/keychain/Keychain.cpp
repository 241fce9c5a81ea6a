#include "Platform/keychain/Keychain.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/keychain/DesktopKeychain.h"
#include "Platform/tasks/Timing.h"
#include "Platform/time/Clock.h"
#include "Platform/world/World.h"

static constexpr auto removalsKey = "keychain/toRemove";

static QString nameOf(const KeychainItem &item)
{
    return item.service + '\n' + item.account;
}

static QString heldKey(const KeychainItem &item)
{
    return "keychain/held/" + item.service + "/" + item.account;
}

Keychain &Keychain::shared()
{
    return World::shared<Keychain, DesktopKeychain>();
}

Defaults &Keychain::notesOn(const KeychainItem &item)
{
    return item.group.isEmpty() ? Defaults::standard() : Defaults::suite(item.group);
}

Keychain::Answer Keychain::read(const KeychainItem &item)
{
    return finishRemovals(item) ? readSecret(item) : Answer{KeychainStatus::NotFound};
}

KeychainStatus Keychain::add(const KeychainItem &item, const QByteArray &secret)
{
    return finishRemovals(item) ? noteWritten(item, addSecret(item, secret)) : KeychainStatus::Unavailable;
}

KeychainStatus Keychain::save(const KeychainItem &item, const QByteArray &secret)
{
    if (!finishRemovals(item))
        return KeychainStatus::Unavailable;
    // Callers save what they have received, which mostly is what is there. That is known of a closed keychain, too.
    const auto present = readSecret(item);
    if (present.status == KeychainStatus::Done && present.secret == secret) {
        noteHeld(item);
        return KeychainStatus::Done;
    }
    return noteWritten(item, saveSecret(item, secret));
}

KeychainStatus Keychain::remove(const KeychainItem &item)
{
    const auto status = removeSecret(item);
    notesOn(item).remove(heldKey(item));
    if (status == KeychainStatus::Unavailable) {
        notesOn(item).update<QStringList>(removalsKey, [&](const auto &names) {
            auto all = names.value_or(QStringList()) << nameOf(item);
            all.removeDuplicates();
            return all;
        });
    }
    return status;
}

KeychainStatus Keychain::noteWritten(const KeychainItem &item, KeychainStatus status)
{
    if (status == KeychainStatus::Done) {
        // Whoever has declined to open it has done so by another way.
        hasDeclined_ = false;
        noteHeld(item);
    }
    return status;
}

void Keychain::noteHeld(const KeychainItem &item)
{
    if (!notesOn(item).has(heldKey(item)))
        notesOn(item).set(heldKey(item), true);
}

bool Keychain::finishRemovals(const KeychainItem &item)
{
    auto &notes = notesOn(item);
    if (!notes.has(removalsKey))
        return true;
    notes.update<QStringList>(removalsKey, [&](const auto &names) {
        auto left = names.value_or(QStringList());
        left.removeIf([&](const QString &name) {
            return removeSecret({name.section('\n', 0, 0), name.section('\n', 1), item.group})
                != KeychainStatus::Unavailable;
        });
        return left.isEmpty() ? std::nullopt : std::optional(left);
    });
    return !notes.get(removalsKey, QStringList()).contains(nameOf(item));
}

Task<KeychainStatus> Keychain::open(QList<KeychainItem> items, Asker asker)
{
    const auto isHeld = [](const KeychainItem &item) { return notesOn(item).has(heldKey(item)); };
    const bool isNeeded = asker == Asker::person || (asker == Asker::program && isHeld(items.first()));
    if (isNeeded)
        co_return co_await openPatiently(items, asker, true);
    const Seconds patience = asker == Asker::service ? 20s : 5s;
    TaskOwner tasks(co_await runningTask());
    const auto opening = tasks.start(openPatiently(items, asker, false));
    do {
        try {
            co_return co_await withTimeout(patience, Task<KeychainStatus>(opening));
        } catch (const TimedOut &) {
        }
    } while (isAsking);
    co_return KeychainStatus::Unavailable;
}

Task<KeychainStatus> Keychain::openPatiently(QList<KeychainItem> items, Asker asker, bool isNeeded)
{
    // A service only reads. What it knows needs no keychain, which may hang.
    const auto reading = asker == Asker::service ? co_await load(items, false) : KeychainStatus::Unavailable;
    if (reading == KeychainStatus::Done)
        co_return reading;
    const bool mayAsk = isNeeded && (asker == Asker::person || !hasDeclined_);
    const bool opensUnasked = !mayAsk && !hasAskedUnexpectedly_ && co_await unlocksUnasked();
    if (mayAsk || opensUnasked || reading == KeychainStatus::Declined) {
        if (asker == Asker::person)
            hurry();
        auto question = question_.lock();
        if (!question || question->answer.isDone()) {
            question_ = question = std::make_shared<Question>();
            question->answer = question->tasks.start(ask(items, asker, mayAsk || opensUnasked));
        }
        const auto answer = co_await question->answer;
        hasAskedUnexpectedly_ |= opensUnasked && answer == KeychainStatus::Declined;
        if (answer != KeychainStatus::Done)
            co_return answer;
    } else if (asker == Asker::service) {
        co_return reading;
    }
    co_return co_await load(items, false);
}

Task<KeychainStatus> Keychain::ask(QList<KeychainItem> items, Asker asker, bool unlocks)
{
    auto status = unlocks ? co_await unlock(asker) : KeychainStatus::Done;
    if (status == KeychainStatus::Done) {
        status = co_await load(items, false);
        if (status == KeychainStatus::Declined)
            status = co_await tell(load(items, true));
    }
    if (status == KeychainStatus::Done || status == KeychainStatus::Declined)
        hasDeclined_ = status == KeychainStatus::Declined;
    co_return status;
}

Task<KeychainStatus> Keychain::unlock(Asker asker)
{
    constexpr auto patience = 10s;
    const bool mayMake = asker == Asker::person;
    const auto status = co_await tell(askToUnlock(mayMake));
    if (status != KeychainStatus::Missing || serviceWait_.isDone())
        co_return status;
    const auto watch = watchForService([this] { hurry(); });
    const Timer limit = Clock::shared().after(patience, [this] { hurry(); });
    co_await serviceWait_;
    co_return co_await tell(askToUnlock(mayMake));
}

Task<KeychainStatus> Keychain::tell(Task<KeychainStatus> question)
{
    const auto answered = qScopeGuard([this] { isAsking = false; });
    // A keychain that has nothing to ask answers at once.
    const Timer waiting = Clock::shared().after(0.5s, [this] { isAsking = true; });
    co_return co_await question;
}
