#pragma once

#include "Platform/keychain/Keychain.h"

/// The keychain of a test, which the test can lock.
class MemoryKeychain : public Keychain {
public:
    bool locked = false;

    Answer read(const KeychainItem &item) override;
    KeychainStatus add(const KeychainItem &item, const QByteArray &secret) override;
    KeychainStatus save(const KeychainItem &item, const QByteArray &secret) override;
    KeychainStatus remove(const KeychainItem &item) override;
    Task<KeychainStatus> unlock() override;

private:
    std::map<KeychainItem, QByteArray> secrets_;
};
