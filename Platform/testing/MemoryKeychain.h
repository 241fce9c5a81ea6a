#pragma once

#include "Platform/keychain/Keychain.h"
#include "Platform/tasks/Promise.h"

/// The keychain of a test, which the test can lock.
class MemoryKeychain : public Keychain {
public:
    bool locked = false;
    /// Whether this process still reads then, as one does that has read before.
    bool remembers = false;
    /// Is locked for ever, since there is none.
    bool missing = false;
    /// What the person says when asked to unlock it, and how often they were.
    bool refuses = false;
    bool ignoresQuestions = false;
    /// Ends that.
    void answer() { answer_.finish(); }
    int timesAsked = 0;
    /// What the desktop says of that, rightly or not.
    bool opensUnasked = false;

protected:
    Answer readSecret(const KeychainItem &item) override;
    KeychainStatus addSecret(const KeychainItem &item, const QByteArray &secret) override;
    KeychainStatus saveSecret(const KeychainItem &item, const QByteArray &secret) override;
    KeychainStatus removeSecret(const KeychainItem &item) override;
    Task<KeychainStatus> askToUnlock() override;
    Task<bool> unlocksUnasked() override { co_return opensUnasked; }

private:
    std::map<KeychainItem, QByteArray> secrets_;
    Promise<> answer_;
};
