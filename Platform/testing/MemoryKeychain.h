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
    /// Is open, but lets this process read only once the person has allowed that.
    bool withholds = false;
    /// What the person says when asked to unlock it or to let us read, and how often they were.
    bool refuses = false;
    bool ignoresQuestions = false;
    /// Ends that.
    void answer() { std::exchange(answer_, {}).finish(); }
    int timesAsked = 0;
    /// What the desktop says of that, rightly or not.
    bool opensUnasked = false;

protected:
    Answer readSecret(const KeychainItem &item) override;
    KeychainStatus addSecret(const KeychainItem &item, const QByteArray &secret) override;
    KeychainStatus saveSecret(const KeychainItem &item, const QByteArray &secret) override;
    KeychainStatus removeSecret(const KeychainItem &item) override;
    Task<KeychainStatus> askToUnlock(bool mayMake) override;
    Task<bool> unlocksUnasked() override { co_return opensUnasked; }
    Task<KeychainStatus> load(QList<KeychainItem> items, bool asks) override;

private:
    std::map<KeychainItem, QByteArray> secrets_;
    Promise<> answer_;
};
