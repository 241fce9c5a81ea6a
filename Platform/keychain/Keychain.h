#pragma once

#include "Platform/tasks/Task.h"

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
};

/// The person's secrets, in the desktop's secret service. Calls are synchronous, because callers need the
/// truth of the moment and ask often: reads are answered from memory until one of our processes has
/// written, and a service that doesn't answer holds the loop up once, and briefly. Nothing but unlock()
/// ever shows a prompt.
class Keychain {
public:
    static Keychain &shared();
    virtual ~Keychain() = default;

    struct Answer {
        KeychainStatus status;
        QByteArray secret;
    };
    virtual Answer read(const KeychainItem &item) = 0;
    /// Fails when there is one already, also when two processes add it at the same time.
    virtual KeychainStatus add(const KeychainItem &item, const QByteArray &secret) = 0;
    /// Adds the secret, or puts it in the place of the one that is there.
    virtual KeychainStatus save(const KeychainItem &item, const QByteArray &secret) = 0;
    virtual KeychainStatus remove(const KeychainItem &item) = 0;

    /// Lets the desktop ask the person for the password when the keychain is locked. For the application
    /// alone: a tunnel or a widget has nobody to ask.
    virtual Task<KeychainStatus> unlock() = 0;
};
