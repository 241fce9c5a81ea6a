#include "Platform/testing/MemoryKeychain.h"

Keychain::Answer MemoryKeychain::readSecret(const KeychainItem &item)
{
    if ((locked || withholds) && !remembers)
        return {KeychainStatus::Unavailable, {}};
    const auto found = secrets_.find(item);
    if (found == secrets_.end())
        return {KeychainStatus::NotFound, {}};
    return {KeychainStatus::Done, found->second};
}

KeychainStatus MemoryKeychain::addSecret(const KeychainItem &item, const QByteArray &secret)
{
    if (locked)
        return KeychainStatus::Unavailable;
    return secrets_.emplace(item, secret).second ? KeychainStatus::Done : KeychainStatus::AlreadyExists;
}

KeychainStatus MemoryKeychain::saveSecret(const KeychainItem &item, const QByteArray &secret)
{
    if (locked)
        return KeychainStatus::Unavailable;
    secrets_[item] = secret;
    return KeychainStatus::Done;
}

KeychainStatus MemoryKeychain::removeSecret(const KeychainItem &item)
{
    if (locked)
        return KeychainStatus::Unavailable;
    return secrets_.erase(item) ? KeychainStatus::Done : KeychainStatus::NotFound;
}

Task<KeychainStatus> MemoryKeychain::askToUnlock(bool)
{
    timesAsked += locked;
    if (locked && ignoresQuestions)
        co_await Promise<>(answer_);
    locked = locked && (refuses || missing);
    if (missing)
        co_return KeychainStatus::Missing;
    co_return locked ? KeychainStatus::Declined : KeychainStatus::Done;
}

Task<KeychainStatus> MemoryKeychain::load(QList<KeychainItem> items, bool asks)
{
    if (remembers || (!locked && (!withholds || items.isEmpty())))
        co_return KeychainStatus::Done;
    if (locked)
        co_return KeychainStatus::Unavailable;
    if (asks) {
        ++timesAsked;
        if (ignoresQuestions) {
            // Those who have read before go on meanwhile.
            const bool remembered = std::exchange(remembers, true);
            co_await Promise<>(answer_);
            remembers = remembered;
        }
        withholds = refuses;
    }
    co_return withholds ? KeychainStatus::Declined : KeychainStatus::Done;
}
