#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/values/Observation.h"
#include "TAVICore/account/CompleteSignIn.h"

#include <QtQml/qqmlregistration.h>

struct LinkRow {
    Q_GADGET
    QML_VALUE_TYPE(linkRow)
    Q_PROPERTY(bool isShown MEMBER isShown CONSTANT)
    Q_PROPERTY(bool isLinked MEMBER isLinked CONSTANT)
    Q_PROPERTY(bool isBusy MEMBER isBusy CONSTANT)
    Q_PROPERTY(QString detail MEMBER detail CONSTANT)

public:
    bool isShown = true;
    bool isLinked = false;
    bool isBusy = false;
    QString detail;
};

/// Which identities the account has, and linking the missing ones. One that has an account of its own is merged with
/// this one when the person agrees. AccountLinkLayers shows the questions and the outcome.
class AccountMergeModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(bool isSignedIn READ isSignedIn NOTIFY changed)
    /// Without a profile nobody knows what is linked.
    Q_PROPERTY(bool hasProfile READ hasProfile NOTIFY changed)
    Q_PROPERTY(bool isLoading READ isLoading NOTIFY changed)
    Q_PROPERTY(LinkRow apple READ apple NOTIFY changed)
    Q_PROPERTY(LinkRow google READ google NOTIFY changed)
    Q_PROPERTY(LinkRow telegram READ telegram NOTIFY changed)
    Q_PROPERTY(LinkRow email READ email NOTIFY changed)
    Q_PROPERTY(bool waitsForBrowser READ waitsForBrowser NOTIFY changed)
    Q_PROPERTY(bool isInfoExpanded MEMBER isInfoExpanded NOTIFY changed)
    Q_PROPERTY(bool showQRGenerator MEMBER showQRGenerator NOTIFY changed)
    Q_PROPERTY(bool showQRScanner MEMBER showQRScanner NOTIFY changed)
    Q_PROPERTY(bool showEmailMergeSheet MEMBER showEmailMergeSheet NOTIFY changed)
    Q_PROPERTY(QString emailMergeInput MEMBER emailMergeInput NOTIFY changed)
    Q_PROPERTY(QString passwordMergeInput MEMBER passwordMergeInput NOTIFY changed)
    Q_PROPERTY(bool canSubmitEmail READ canSubmitEmail NOTIFY changed)
    /// Each of these three texts is shown in an alert while it isn't empty.
    Q_PROPERTY(QString mergeQuestion READ mergeQuestion NOTIFY changed)
    Q_PROPERTY(QString linkError MEMBER linkError NOTIFY changed)
    Q_PROPERTY(QString linkSuccess MEMBER linkSuccess NOTIFY changed)

public:
    AccountMergeModel();

    bool isSignedIn() const;
    bool hasProfile() const { return profile_.has_value(); }
    bool isLoading() const { return isLoading_ && !profile_; }
    LinkRow apple() const;
    LinkRow google() const;
    LinkRow telegram() const;
    LinkRow email() const;
    bool waitsForBrowser() const { return browser_.isRunning(); }
    bool canSubmitEmail() const;
    QString mergeQuestion() const;

    bool isInfoExpanded = false;
    bool showQRGenerator = false, showQRScanner = false, showEmailMergeSheet = false;
    QString emailMergeInput, passwordMergeInput;
    QString linkError, linkSuccess;

    Q_INVOKABLE void appear();
    Q_INVOKABLE void linkApple();
    Q_INVOKABLE void linkGoogle();
    Q_INVOKABLE void cancelBrowser() { browser_.cancel(); }
    Q_INVOKABLE void openEmailSheet();
    Q_INVOKABLE void closeEmailSheet();
    Q_INVOKABLE void submitEmailMerge();
    /// Closes the merge question. The merge is dropped unless confirmMerge() follows at once.
    Q_INVOKABLE void dismissQuestion();
    Q_INVOKABLE void confirmMerge();

Q_SIGNALS:
    void changed();

private:
    struct PendingMerge {
        SignInWay way;
        /// The request that merges the accounts. It isn't started until the person agrees.
        Task<AuthResponse> request;
    };

    void accountChanged();
    Task<> loadProfile();
    void run(SignInWay way, Task<QString> attempt);
    Task<QString> tryApple();
    Task<QString> tryGoogle();
    Task<QString> tryEmail(QString address, QString password);
    Task<QString> tryMerge(PendingMerge merge);
    bool offersMerge(PendingMerge merge);
    void forgetAnswered();
    LinkRow row(SignInWay way, bool isLinked, const std::optional<QString> &name) const;

    std::optional<APIUserProfile> profile_;
    bool isLoading_ = true;
    QSet<SignInWay> busy_;
    /// Asked one after the other.
    QList<PendingMerge> questions_;
    /// Stays until its merge has ended. A question that came up before would be answered by a double click.
    std::optional<PendingMerge> answered_;
    Task<QString> browser_;
    Observation account_, language_;
    TaskOwner tasks_;
};
