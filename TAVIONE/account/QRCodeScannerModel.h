#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "TAVICore/account/AccountEpoch.h"
#include "TAVICore/account/AccountMerge.h"
#include "TAVIONE/account/MergeCode.h"
#include "TAVIUIKit/signin/DoorAttempt.h"

#include <QtQml/qqmlregistration.h>

/// Takes the merge code of another account, shows which two accounts would become one, and merges them.
/// When nobody is signed in, the code signs in to the other account.
class QRCodeScannerModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(Phase phase READ phase NOTIFY changed)
    Q_PROPERTY(QString codeText MEMBER codeText NOTIFY changed)
    Q_PROPERTY(bool canSubmit READ canSubmit NOTIFY changed)
    /// The names of the two accounts; a name is empty when the service gives none.
    Q_PROPERTY(QString sourceAccount READ sourceAccount NOTIFY changed)
    Q_PROPERTY(QString targetAccount READ targetAccount NOTIFY changed)
    Q_PROPERTY(QString failureTitle READ failureTitle NOTIFY changed)
    /// Says why the merge failed, or how many devices have moved.
    Q_PROPERTY(QString outcome READ outcome NOTIFY changed)

public:
    enum Phase { Input, Checking, Preview, Merging, Success, Failure };
    Q_ENUM(Phase)

    Phase phase() const { return phase_; }
    bool canSubmit() const { return !codeText.trimmed().isEmpty(); }
    QString sourceAccount() const { return titleOf(preview_.sourceUser, preview_.targetUser); }
    QString targetAccount() const { return titleOf(preview_.targetUser, preview_.sourceUser); }
    static QString failureTitle();
    QString outcome() const { return outcome_; }

    QString codeText;

    Q_INVOKABLE void submitCode();
    Q_INVOKABLE void confirmMerge();
    Q_INVOKABLE void cancelPendingMerge();
    /// Leads back to the field, in which the code still stands.
    Q_INVOKABLE void tryAgain();

Q_SIGNALS:
    void changed();

private:
    static QString titleOf(const std::optional<MergePreviewUser> &user, const std::optional<MergePreviewUser> &other);
    void signIn();
    void show(Phase phase, const QString &outcome = {});

    Phase phase_ = Input;
    MergeCode code_;
    QRAuthorizeResponse preview_;
    AccountEpoch previewed_;
    QString outcome_;
    DoorAttempt door_;
    TaskOwner tasks_;
};
