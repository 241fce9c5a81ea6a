#pragma once

#include <QtQml/qqmlregistration.h>

class JsonFields;

/// One card of the statistics: the use of the account, of an imported configuration, or of all together.
struct ProfileStats {
    Q_GADGET
    QML_VALUE_TYPE(profileStats)
    Q_PROPERTY(QString name MEMBER name CONSTANT)
    Q_PROPERTY(QString owner READ owner CONSTANT)
    Q_PROPERTY(QString borderColor MEMBER borderColor CONSTANT)
    /// The card's four texts: total time, today's time, total volume, today's volume.
    Q_PROPERTY(QStringList figures READ figures CONSTANT)

public:
    QString id;
    QString name;
    std::optional<QString> ownerEmail;
    /// The colour of the card's border: "blue", "orange", "green" or "clear".
    QString borderColor = "blue";
    qint64 totalTimeSeconds = 0;
    qint64 todayTimeSeconds = 0;
    /// The volumes are decimal numbers in text, as the service sent them.
    QString totalVolumeBytes = "0";
    QString todayVolumeBytes = "0";

    static ProfileStats totalOf(const QList<ProfileStats> &rows);

    QString owner() const { return ownerEmail.value_or(""); }
    QStringList figures() const;

    void fields(JsonFields &json);
};
