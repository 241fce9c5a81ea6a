#pragma once

#include "Platform/tasks/TaskOwner.h"

#include <QtQml/qqmlregistration.h>

/// Adds an Apple ID to the account that is signed in, where there is such a provider.
class AppleSignInPromptModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(bool hasApple READ hasApple CONSTANT)
    Q_PROPERTY(bool isWorking MEMBER isWorking NOTIFY changed)
    Q_PROPERTY(QString errorMessage MEMBER errorMessage NOTIFY changed)

public:
    bool hasApple() const;
    bool isWorking = false;
    QString errorMessage;

    Q_INVOKABLE void link();
    /// Refreshes profile and subscription and emits linked(), whichever way the identity was linked.
    Q_INVOKABLE void finish();

Q_SIGNALS:
    void changed();
    void linked();

private:
    Task<> signIn();

    Task<> attempt_;
    TaskOwner tasks_;
};
