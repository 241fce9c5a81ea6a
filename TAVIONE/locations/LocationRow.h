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
    /// Whether the location is blocked in the country where the person is.
    bool isBlocked = false;
    /// What is the matter with the location, if anything. `warns` says whether to show it as a warning.
    QString status;
    bool warns = false;
    /// Whether the row is dimmed. This doesn't decide what a click does.
    bool isUnavailable = false;

    bool operator==(const LocationRow &) const = default;
};

QString flagOrGlobe(const std::optional<QString> &flag);
/// The text that says how far a switch of location has come.
QString locationSwitchText();
