#pragma once

#include "Platform/values/Observation.h"
#include "TAVIUIKit/signin/DoorAttempt.h"

#include <QtQml/qqmlregistration.h>

class AuthWaitProgress;
enum class SignInWay;

/// The sign-in screen but for its e-mail section: which doors show, and what the one that was pressed is doing.
class AuthViewModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    /// The account has another door already, and is offered Apple's in addition.
    Q_PROPERTY(bool linksApple MEMBER linksApple_ NOTIFY changed)
    /// The id of the account that an Apple ID is linked to; 0 where it isn't known.
    Q_PROPERTY(double currentUserId MEMBER currentUserId_)
    /// The person's session has lapsed.
    Q_PROPERTY(bool returningSignIn MEMBER isReturning_ NOTIFY changed)

    Q_PROPERTY(QString subtitle READ subtitle NOTIFY changed)
    /// Names the doors that a returning person used before.
    Q_PROPERTY(QString hint READ hint NOTIFY changed)
    Q_PROPERTY(QString year READ year CONSTANT)
    Q_PROPERTY(bool offersApple READ offersApple CONSTANT)
    Q_PROPERTY(bool offersGoogle READ offersGoogle CONSTANT)
    /// Whether the brand lets people sign in with the code of another device.
    Q_PROPERTY(bool offersCode READ offersCode CONSTANT)

    Q_PROPERTY(bool appleFlowInFlight READ isAtApple NOTIFY changed)
    Q_PROPERTY(bool googleFlowInFlight READ isAtGoogle NOTIFY changed)
    Q_PROPERTY(bool isInBrowser MEMBER isInBrowser_ NOTIFY changed)
    /// The wait card lies over the doors.
    Q_PROPERTY(bool isLoading READ isLoading NOTIFY changed)
    Q_PROPERTY(QString errorMessage MEMBER errorMessage_ NOTIFY changed)
    /// Tells of a question that may stand behind the window. The wait card has a line of its own for that.
    Q_PROPERTY(QString note READ note NOTIFY changed)

public:
    AuthViewModel();
    ~AuthViewModel() override;

    QString subtitle() const;
    QString hint() const;
    QString year() const;
    bool offersApple() const;
    bool offersGoogle() const;
    bool offersCode() const;
    bool isAtApple() const;
    bool isAtGoogle() const;
    bool isLoading() const;
    QString note() const;

    Q_INVOKABLE void submitDeviceAuth();
    Q_INVOKABLE void startGoogleFlow();
    Q_INVOKABLE void startAppleFlow();
    Q_INVOKABLE void cancelWait();

Q_SIGNALS:
    void changed();
    void succeeded();

private:
    void enter(SignInWay door, Task<> steps, void (AuthViewModel::*again)());
    void leave();

    /// A guarded pointer, since the shared progress may be destroyed first when the program ends.
    const QPointer<AuthWaitProgress> wait_;
    bool linksApple_ = false;
    double currentUserId_ = 0;
    bool isReturning_ = false;
    std::optional<SignInWay> door_;
    bool isInBrowser_ = false;
    QString errorMessage_;
    Observation language_, keychain_;
    DoorAttempt attempt_;
};
