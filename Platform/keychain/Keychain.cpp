#include "Platform/keychain/Keychain.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/keychain/DesktopKeychain.h"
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
    return finishRemovals(item) ? noteHeld(item, addSecret(item, secret)) : KeychainStatus::Unavailable;
}

KeychainStatus Keychain::save(const KeychainItem &item, const QByteArray &secret)
{
    return finishRemovals(item) ? noteHeld(item, saveSecret(item, secret)) : KeychainStatus::Unavailable;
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

KeychainStatus Keychain::noteHeld(const KeychainItem &item, KeychainStatus written)
{
    if (written == KeychainStatus::Done && !notesOn(item).has(heldKey(item)))
        notesOn(item).set(heldKey(item), true);
    return written;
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

Task<KeychainStatus> Keychain::unlock()
{
    auto question = question_.lock();
    if (!question || question->answer.isDone()) {
        question_ = question = std::make_shared<Question>();
        question->answer = question->tasks.start(askAndTell());
    }
    co_return co_await question->answer;
}

Task<KeychainStatus> Keychain::askAndTell()
{
    const auto answered = qScopeGuard([this] { isAsking = false; });
    // A keychain that is open answers at once.
    const Timer waiting = Clock::shared().after(0.5s, [this] { isAsking = true; });
    co_return co_await askToUnlock();
}

Task<> Keychain::openUnasked()
{
    if (!hasAskedUnexpectedly_ && co_await unlocksUnasked())
        hasAskedUnexpectedly_ = co_await unlock() != KeychainStatus::Done;
}

Task<> Keychain::openFor(KeychainItem item)
{
    if (notesOn(item).has(heldKey(item)) && read(item).status == KeychainStatus::Unavailable)
        co_await unlock();
}
