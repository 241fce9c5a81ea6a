#pragma once

#include <QtQml/qqmlregistration.h>

struct VPNLocation;

/// A location as the picker shows it.
struct LocationRow {
    Q_GADGET
    QML_VALUE_TYPE(locationRow)
    Q_PROPERTY(QString group MEMBER group CONSTANT)
    Q_PROPERTY(QString flag MEMBER flag CONSTANT)
    Q_PROPERTY(QString name MEMBER name CONSTANT)
    Q_PROPERTY(QStringList badges MEMBER badges CONSTANT)
    Q_PROPERTY(bool isBlocked MEMBER isBlocked CONSTANT)
    Q_PROPERTY(QString status MEMBER status CONSTANT)
    Q_PROPERTY(bool warns MEMBER warns CONSTANT)
    Q_PROPERTY(bool isUnavailable MEMBER isUnavailable CONSTANT)

public:
    static LocationRow of(const VPNLocation &location);

    QString group;
    QString flag;
    QString name;
    QStringList badges;
    /// In the country where the person is.
    bool isBlocked = false;
    /// What is the matter with it, if anything; `warns` unless that is just how things are.
    QString status;
    bool warns = false;
    /// How it looks. What a click does has a rule of its own.
    bool isUnavailable = false;

    bool operator==(const LocationRow &) const = default;
};

QString flagOrGlobe(const std::optional<QString> &flag);
/// What a switch of the location is doing.
QString locationSwitchText();
