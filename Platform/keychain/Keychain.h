#pragma once

#include "Platform/tasks/Promise.h"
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
    // Only open() tells these apart from the last:
    /// The person has declined to open it, or to let this program read what is there.
    Declined,
    /// The desktop has no secret service.
    Missing,
    /// There is a keychain, but the desktop offers it to programs only from the person's next login on.
    AfterLogin,
};

/// The person's secrets, in the desktop's secret service. Calls are synchronous, because callers need the
/// truth of the moment and ask often: reads are answered from memory until one of our processes has
/// written, and a service that doesn't answer holds the loop up once, and briefly. Only open() waits longer, and only
/// open() asks the person.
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

    /// Who needs the keychain, which decides what the person may be asked.
    enum class Asker {
        /// The person, who has just pressed something: they are asked whatever they have said before, and get a
        /// keychain where there is none.
        person,
        /// A program by itself. It asks only if it has put the first item there, and nobody who has declined.
        program,
        /// A process without a window. It never asks for the password, only whether it may read, where an open keychain
        /// wants to know that.
        service
    };
    /// Call this before a secret is saved, or a new process has to read some. Reads these items for as long as the
    /// desktop and the person take, and later reads know them. A keychain that hangs holds up a service for 20 s, and
    /// for 5 s a program that has put nothing there. All who wait share one question.
    Task<KeychainStatus> open(QList<KeychainItem> items, Asker asker);
    /// The person waits for us: a desktop that has no secret service yet has none.
    void hurry() const { serviceWait_.finish(); }
    /// Whether the person has said no to the last question. Another one comes only when they press something.
    bool hasDeclined() const { return hasDeclined_; }
    /// Whether a question waits for its answer. It may stand behind our windows.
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
    /// Opens it, where the desktop asks the person for the password. Makes one where there is none, if `mayMake`.
    virtual Task<KeychainStatus> askToUnlock(bool mayMake) = 0;
    /// Whether opening it asks nothing.
    virtual Task<bool> unlocksUnasked() { co_return false; }
    /// Reads items of an open keychain without holding up the loop. Declined where the person has not allowed that;
    /// they are asked if `asks`.
    virtual Task<KeychainStatus> load(QList<KeychainItem> items, bool asks) = 0;
    /// Calls `arrived` when a secret service comes, for as long as the result lives.
    virtual std::unique_ptr<QObject> watchForService(std::function<void()>) { return nullptr; }

private:
    /// False when the item is still to be removed.
    bool finishRemovals(const KeychainItem &item);
    KeychainStatus noteWritten(const KeychainItem &item, KeychainStatus status);
    static void noteHeld(const KeychainItem &item);
    Task<KeychainStatus> openPatiently(QList<KeychainItem> items, Asker asker, bool isNeeded);
    Task<KeychainStatus> unlock(Asker asker);
    Task<KeychainStatus> ask(QList<KeychainItem> items, Asker asker, bool unlocks);
    Task<KeychainStatus> tell(Task<KeychainStatus> question);

    struct Question {
        Task<KeychainStatus> answer;
        TaskOwner tasks;
    };
    std::weak_ptr<Question> question_;
    bool hasDeclined_ = false;
    bool hasAskedUnexpectedly_ = false;
    /// The wait for a service that starts with the login, as we do. There is one a process.
    Promise<> serviceWait_;
};
