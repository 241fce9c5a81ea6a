#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/values/Observation.h"
#include "TAVICore/account/Devices.h"
#include "TAVIUIKit/forms/RowList.h"

#include <QtQml/qqmlregistration.h>

/// The account's devices, for the sheet of the device limit and the account's page. It begins with those last known.
class DeviceListModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    /// Each row is a DeviceRow.
    Q_PROPERTY(QAbstractListModel *rows READ rows CONSTANT)
    Q_PROPERTY(int count READ count NOTIFY changed)
    Q_PROPERTY(bool isLoading READ isLoading NOTIFY changed)
    Q_PROPERTY(bool isRemoving READ isRemoving NOTIFY changed)
    /// Why the last load failed; cleared when a load succeeds.
    Q_PROPERTY(QString loadError MEMBER loadError_ NOTIFY changed)
    /// Why a removal failed; cleared when the next removal starts.
    Q_PROPERTY(QString actionError MEMBER actionError_ NOTIFY changed)
    /// Whether the list is in the device limit's sheet, where it is loaded again after each removal.
    Q_PROPERTY(bool inLimitSheet MEMBER inLimitSheet_ NOTIFY changed)

public:
    DeviceListModel();

    RowList *rows() { return &rows_; }
    int count() const { return rows_.rowCount(); }
    bool isLoading() const { return isLoading_; }
    bool isRemoving() const { return !removing_.isEmpty(); }

    Q_INVOKABLE void load();
    /// Removes the device from the account. The request goes on even if the list is closed.
    Q_INVOKABLE void remove(const QString &id);
    /// The person has left: the errors so far are not for their next visit.
    void forgetErrors();

Q_SIGNALS:
    void changed();
    void removed();
    void removalFailed();

private:
    Task<> loadDevices();
    Task<> awaitRemoval(QString id, Task<> removal);
    void show();

    QList<APIDeviceInfo> devices_;
    QSet<QString> removing_;
    RowList rows_;
    QString loadError_;
    QString actionError_;
    bool isLoading_ = false;
    bool inLimitSheet_ = false;
    /// The number of the latest load: an earlier one may still list a device that is gone.
    int loads_ = 0;
    Observation ownRow_;
    Observation language_;
    TaskOwner tasks_;
};
