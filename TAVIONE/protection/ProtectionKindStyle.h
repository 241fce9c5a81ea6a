#pragma once

#include "TAVICore/protection/DNSProtectionCategory.h"

#include <QtQml/qqmlregistration.h>

/// How the screens show a category of the DNS protection.
struct ProtectionKindStyle {
    Q_GADGET
    QML_VALUE_TYPE(protectionKindStyle)
    Q_PROPERTY(QString color MEMBER color CONSTANT)
    Q_PROPERTY(QString icon MEMBER icon CONSTANT)
    Q_PROPERTY(QString title MEMBER title CONSTANT)
    Q_PROPERTY(QString sub MEMBER sub CONSTANT)
    Q_PROPERTY(QString shortTitle MEMBER shortTitle CONSTANT)

public:
    ProtectionKindStyle() = default;
    explicit ProtectionKindStyle(DNSProtectionCategory category);

    /// The name of a colour of ProtectionPalette.
    QString color;
    QString icon;
    /// Keys of texts: the name, a line that explains it, and the name where there is little room.
    QString title;
    QString sub;
    QString shortTitle;
};
