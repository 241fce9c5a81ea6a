#pragma once

#include "Platform/time/Clock.h"
#include "TAVICore/account/AccountEpoch.h"

/// A code that the service has mailed, for the e-mail door.
struct MailedCode {
    /// The seconds that it is good for, and before another one is mailed, where the service doesn't say.
    static constexpr qint64 usualLife = 600, usualPause = 60;

    QString address;
    bool hasPassword = false;
    Seconds endsAt = 0s;
    Seconds nextAt = 0s;
    AccountEpoch account;
    /// Why the service takes it no more, or mailed no other one.
    std::exception_ptr refusal;

    bool isGood() const;
    /// The seconds for which the service refuses to mail another one there.
    qint64 nextIn() const;
};

/// The last one. It outlives the window, which a person may close to read the mail, and whoever is signed in may quit
/// for that.
class LastMailedCode {
public:
    static LastMailedCode &shared();

    const MailedCode &get();
    void keep(const MailedCode &code);
    /// The person wants none, nor one that is on its way.
    void forget();
    int timesForgotten() const { return timesForgotten_; }

private:
    /// The one that was kept before this program began.
    static MailedCode stored();

    MailedCode code_;
    int timesForgotten_ = 0;
};
