#pragma once

#include "Platform/values/Observation.h"

#include <QtQml/qqmlregistration.h>

/// Which sheet lies over panel or main window: one at a time, the most pressing first.
class PopoverSheetsModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(Kind current READ current NOTIFY changed)
    /// The text of the latest refusal for too many devices, kept so that the sheet still shows it while it fades.
    Q_PROPERTY(QString deviceLimitText READ deviceLimitText NOTIFY changed)
    /// Whether panel or window is on screen. A sheet that is due waits until then.
    Q_PROPERTY(bool shown MEMBER isShown_ NOTIFY changed)

public:
    enum class Kind { None, DeviceLimit, PersonalConfig, Connection, NoInternet, Reminder };
    Q_ENUM(Kind)

    PopoverSheetsModel();

    Kind current() const;
    QString deviceLimitText() const;
    Q_INVOKABLE void noteRemovedDevice();
    Q_INVOKABLE void dismiss(PopoverSheetsModel::Kind kind);
    Q_INVOKABLE static void retry();

Q_SIGNALS:
    void changed();

private:
    void follow();

    bool isShown_ = false;
    QUuid deviceLimitId_;
    qint64 deviceLimit_ = 0;
    qint64 deviceCount_ = 0;
    bool hasRemovedDevice_ = false;
    std::vector<Observation> observations_;
};
