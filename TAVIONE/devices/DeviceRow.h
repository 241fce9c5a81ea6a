/*
 * Declares the value that QML reads for one device of the list, built in one step from the
 * service's data and the state of its removal.
 */
#pragma once

#include <QtQml/qqmlregistration.h>

struct APIDeviceInfo;

/// One of the account's devices, as a list shows it.
struct DeviceRow {
    Q_GADGET
    QML_VALUE_TYPE(deviceRow)
    Q_PROPERTY(QString id MEMBER id CONSTANT)
    Q_PROPERTY(QString name MEMBER name CONSTANT)
    Q_PROPERTY(QString symbol MEMBER symbol CONSTANT)
    Q_PROPERTY(QString lastSeen MEMBER lastSeen CONSTANT)
    Q_PROPERTY(bool isCurrent MEMBER isCurrent CONSTANT)
    Q_PROPERTY(bool isRemoving MEMBER isRemoving CONSTANT)

public:
    static DeviceRow of(const APIDeviceInfo &device, bool isRemoving);

    QString id;
    QString name;
    QString symbol;
    QString lastSeen;
    bool isCurrent = false;
    bool isRemoving = false;

    // QVariant, which carries the row into the list, compares two rows by this.
    bool operator==(const DeviceRow &) const = default;
};
