#include "Platform/testing/MemoryKeychain.h"

Keychain::Answer MemoryKeychain::readSecret(const KeychainItem &item)
{
    if (locked && !remembers)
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

Task<KeychainStatus> MemoryKeychain::askToUnlock()
{
    timesAsked += locked;
    if (locked && ignoresQuestions)
        co_await answer_;
    locked = locked && (refuses || missing);
    if (missing)
        co_return KeychainStatus::Missing;
    co_return locked ? KeychainStatus::Unavailable : KeychainStatus::Done;
}
