#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/values/Observation.h"

#include <QObject>

class Activation;
class Presence;
class SessionExpiry;
class Shortcuts;

/// The running application: making it brings all but the tray icon up in its order, for main() and for a test in its
/// world. What needs the account waits for the keychain, and what tells the service about the person for their consent.
class Launch : public QObject {
    Q_OBJECT
public:
    Launch();
    ~Launch() override;

Q_SIGNALS:
    /// All is put away: the process may end.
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
    std::unique_ptr<Activation> activation_;
    bool isEnding_ = false;
    std::vector<Observation> observations_;
    TaskOwner tasks_;
};
