#pragma once

#include "Platform/values/Observation.h"
#include "TAVIUIKit/messages/SystemMessage.h"

/// What one window shows of the VersionGate. What the person sends away here stays in the other windows. Banner and
/// offer come back at the next visit, but a wall that was passed only in the next window: the update may not exist yet.
class VersionGateModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(bool showsWall READ showsWall NOTIFY changed)
    Q_PROPERTY(bool showsBanner READ showsBanner NOTIFY changed)
    /// The service's words for wall and banner; empty when it has none.
    Q_PROPERTY(QString message READ message NOTIFY changed)
    /// The offer of an update as a SystemMessage; empty when this window shows none.
    Q_PROPERTY(QVariant prompt READ prompt NOTIFY changed)

public:
    VersionGateModel();

    bool showsWall() const;
    bool showsBanner() const;
    QString message() const;
    QVariant prompt() const { return prompt_; }

    Q_INVOKABLE void setOnScreen(bool isOnScreen);
    Q_INVOKABLE static void update();
    Q_INVOKABLE void passWall();
    Q_INVOKABLE void closeBanner();

Q_SIGNALS:
    void changed();

private:
    void follow();
    SystemMessage promptMessage(const QString &version, bool isFrozen);

    bool isWallPassed_ = false;
    /// The visits in which the person went on without updating.
    int bannerClosedOn_ = -1, frozenPromptPassedOn_ = -1;
    QVariant prompt_;
    Observation language_, updater_;
};
