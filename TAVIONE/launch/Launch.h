#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/values/Observation.h"

#include <QObject>

class AccountArrival;
class Activation;
class Presence;
class SessionExpiry;
class Shortcuts;

/// The running application, made by main() or a test: it starts everything but the tray icon, in order. What needs the
/// account waits for the keychain; what tells the service about the person waits for their consent.
class Launch : public QObject {
    Q_OBJECT
public:
    Launch();
    ~Launch() override;

Q_SIGNALS:
    /// Emitted when everything is shut down and the process may end.
    void ended();

private:
    void startServices();
    void watchNotices();
    void showInterface();
    Task<> goOn(Task<> sessionKnown);
    Task<> willTerminate();

    std::unique_ptr<SessionExpiry> expiry_;
    std::unique_ptr<Shortcuts> shortcuts_;
    std::unique_ptr<Presence> presence_;
    std::unique_ptr<AccountArrival> arrival_;
    std::unique_ptr<Activation> activation_;
    bool isEnding_ = false;
    std::vector<Observation> observations_;
    TaskOwner tasks_;
};
