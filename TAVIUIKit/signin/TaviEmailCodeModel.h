#pragma once

#include "Platform/time/Clock.h"
#include "TAVICore/account/EmailCodeMergePreview.h"
#include "TAVIUIKit/signin/DoorAttempt.h"
#include "TAVIUIKit/signin/Doors.h"

#include <QtQml/qqmlregistration.h>

/// The e-mail door: an address, then the code that was mailed there or the account's password, and the question
/// whether two accounts shall become one.
class TaviEmailCodeModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(Phase phase READ phase NOTIFY changed)
    Q_PROPERTY(QString email MEMBER email_ NOTIFY changed)
    Q_PROPERTY(bool isEmailValid READ isEmailValid NOTIFY changed)
    /// The address that the code went to.
    Q_PROPERTY(QString sentTo READ sentTo NOTIFY changed)
    /// False if the service refused to mail a code now. The field is for the one that it mailed before.
    Q_PROPERTY(bool isSent READ isSent NOTIFY changed)
    /// The code as typed so far. It is submitted as soon as it has six digits.
    Q_PROPERTY(QString code MEMBER code_ WRITE setCode NOTIFY changed)
    Q_PROPERTY(QString password MEMBER password_ NOTIFY changed)
    Q_PROPERTY(bool hasPassword READ hasPassword NOTIFY changed)
    Q_PROPERTY(QString resendText READ resendText NOTIFY changed)
    Q_PROPERTY(bool canResend READ canResend NOTIFY changed)
    Q_PROPERTY(bool busy READ isBusy NOTIFY changed)
    Q_PROPERTY(QString error MEMBER error_ NOTIFY changed)

    Q_PROPERTY(bool asksToMerge READ asksToMerge NOTIFY changed)
    /// How many subscriptions and devices a merge would move; empty where the service didn't say.
    Q_PROPERTY(QString subscriptionsToMove READ subscriptionsToMove NOTIFY changed)
    Q_PROPERTY(QString devicesToMove READ devicesToMove NOTIFY changed)

public:
    enum Phase { Email, Code, Password };
    Q_ENUM(Phase)

    TaviEmailCodeModel();

    Phase phase() const { return phase_; }
    bool isEmailValid() const;
    QString sentTo() const { return sent_.address; }
    bool isSent() const { return !sent_.refusal; }
    void setCode(const QString &text);
    bool hasPassword() const { return sent_.hasPassword; }
    QString resendText() const;
    bool canResend() const { return sent_.nextIn() == 0 && !isBusy(); }
    bool isBusy() const { return attempt_.isRunning(); }
    bool asksToMerge() const { return !codeToMerge_.isEmpty(); }
    QString subscriptionsToMove() const;
    QString devicesToMove() const;

    /// The first six digits of what was typed or pasted, as 0 to 9 whatever their script.
    Q_INVOKABLE static QString digitsOf(const QString &text);
    Q_INVOKABLE void requestCode();
    Q_INVOKABLE void submitPassword();
    Q_INVOKABLE void changeEmail();
    Q_INVOKABLE void showPhase(TaviEmailCodeModel::Phase phase);
    Q_INVOKABLE void joinAccounts();
    Q_INVOKABLE void declineMerge();

Q_SIGNALS:
    void changed();
    void succeeded();

private:
    static MailedCode codeBefore(const QString &address, const APIError &refusal);
    void enterCode(const MailedCode &sent);
    void submitCode(const QString &code, EmailCodeIntent intent);
    void run(Task<> request, std::function<void(const std::exception_ptr &)> ended);
    void showError(const std::exception_ptr &error, bool isOfPassword = false);

    Phase phase_ = Email;
    QString email_, code_, password_, error_;
    MailedCode sent_;
    Timer countdown_;
    /// The code that the question is about. An input method may still change the field.
    QString codeToMerge_;
    EmailCodeMergeTransferable toMove_;
    DoorAttempt attempt_;
};
