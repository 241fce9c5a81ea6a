#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/values/Published.h"

class Defaults;

/// Where a secret lies. Programs that name the same access group share it.
struct KeychainItem {
    QString service;
    QString account;
    QString group;

    bool operator<(const KeychainItem &other) const
    {
        return std::tie(service, account, group) < std::tie(other.service, other.account, other.group);
    }
};

enum class KeychainStatus {
    Done,
    NotFound,
    AlreadyExists,
    /// Locked, or there is no secret service at all. It may come back at any time.
    Unavailable,
    // Only unlock() tells these apart from the last:
    /// The desktop has no secret service.
    Missing,
    /// There is a keychain, but the desktop offers it to programs only from the person's next login on.
    AfterLogin,
};

/// The person's secrets, in the desktop's secret service. Calls are synchronous, because callers need the
/// truth of the moment and ask often: reads are answered from memory until one of our processes has
/// written, and a service that doesn't answer holds the loop up once, and briefly. Nothing but unlock()
/// and openFor() ever shows a prompt.
class Keychain {
public:
    static Keychain &shared();
    virtual ~Keychain() = default;

    struct Answer {
        KeychainStatus status;
        QByteArray secret;
    };
    Answer read(const KeychainItem &item);
    /// Fails when there is one already, also when two processes add it at the same time.
    KeychainStatus add(const KeychainItem &item, const QByteArray &secret);
    /// Adds the secret, or puts it in the place of the one that is there.
    KeychainStatus save(const KeychainItem &item, const QByteArray &secret);
    /// Counts also when the keychain is unavailable: the secret is not found from now on, and goes when it opens.
    KeychainStatus remove(const KeychainItem &item);

    // The first two are for the application and the widget alone: a tunnel has nobody to ask.
    /// Call this before a secret is saved, or a new process has to read one. It lets the desktop ask the person for the
    /// password of a locked keychain, and makes one where there is none. All who wait share one question, which goes
    /// when the last of them gives up.
    Task<KeychainStatus> unlock();
    /// Call this before a secret is read. It unlocks only when we have put that secret there.
    Task<> openFor(KeychainItem item);
    /// Unlocks only where the desktop asks nothing for that. Whoever has declined a question that came all the same
    /// hears no other.
    Task<> openUnasked();
    /// Whether such a question waits for its answer. It may stand behind our windows.
    Published<bool> isAsking;
    /// Names the window that the question belongs to, as the desktop knows it.
    std::function<QString()> window;

protected:
    /// Where all programs that share the item keep what they know of it.
    static Defaults &notesOn(const KeychainItem &item);

    virtual Answer readSecret(const KeychainItem &item) = 0;
    virtual KeychainStatus addSecret(const KeychainItem &item, const QByteArray &secret) = 0;
    virtual KeychainStatus saveSecret(const KeychainItem &item, const QByteArray &secret) = 0;
    virtual KeychainStatus removeSecret(const KeychainItem &item) = 0;
    virtual Task<KeychainStatus> askToUnlock() = 0;
    virtual Task<bool> unlocksUnasked() { co_return false; }

private:
    /// False when the item is still to be removed.
    bool finishRemovals(const KeychainItem &item);
    KeychainStatus noteHeld(const KeychainItem &item, KeychainStatus written);
    Task<KeychainStatus> askAndTell();

    struct Question {
        Task<KeychainStatus> answer;
        TaskOwner tasks;
    };
    std::weak_ptr<Question> question_;
    bool hasAskedUnexpectedly_ = false;
};
