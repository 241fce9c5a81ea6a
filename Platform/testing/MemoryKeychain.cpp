#include "Platform/testing/MemoryKeychain.h"

Keychain::Answer MemoryKeychain::read(const KeychainItem &item)
{
    if (locked)
        return {KeychainStatus::Unavailable, {}};
    const auto found = secrets_.find(item);
    if (found == secrets_.end())
        return {KeychainStatus::NotFound, {}};
    return {KeychainStatus::Done, found->second};
}

KeychainStatus MemoryKeychain::add(const KeychainItem &item, const QByteArray &secret)
{
    if (locked)
        return KeychainStatus::Unavailable;
    return secrets_.emplace(item, secret).second ? KeychainStatus::Done : KeychainStatus::AlreadyExists;
}

KeychainStatus MemoryKeychain::save(const KeychainItem &item, const QByteArray &secret)
{
    if (locked)
        return KeychainStatus::Unavailable;
    secrets_[item] = secret;
    return KeychainStatus::Done;
}

KeychainStatus MemoryKeychain::remove(const KeychainItem &item)
{
    if (locked)
        return KeychainStatus::Unavailable;
    return secrets_.erase(item) ? KeychainStatus::Done : KeychainStatus::NotFound;
}

Task<KeychainStatus> MemoryKeychain::unlock()
{
    locked = false;
    co_return KeychainStatus::Done;
}
