/*
 * Offers the notification history to QML as a list of ready rows. A row holds text for display,
 * with the time already formatted, and the model keeps the rows in step with the history through
 * one observation.
 */
#pragma once

#include "Platform/values/Observation.h"
#include "TAVIUIKit/forms/RowList.h"

#include <QtQml/qqmlregistration.h>

struct NotificationHistoryRow {
    Q_GADGET
    QML_VALUE_TYPE(notificationHistoryRow)
    Q_PROPERTY(QString title MEMBER title CONSTANT)
    Q_PROPERTY(QString body MEMBER body CONSTANT)
    Q_PROPERTY(QString time MEMBER time CONSTANT)
    Q_PROPERTY(bool isRead MEMBER isRead CONSTANT)

public:
    QString title;
    QString body;
    QString time;
    bool isRead = false;
};

/// The notifications that have come, the newest first.
class NotificationHistoryModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QAbstractListModel *rows READ rows CONSTANT)
    Q_PROPERTY(bool isEmpty READ isEmpty NOTIFY changed)

public:
    NotificationHistoryModel();

    // The model keeps ownership; the list object stays the same while its rows change.
    QAbstractListModel *rows() { return &rows_; }
    bool isEmpty() const { return rows_.rows().isEmpty(); }
    /// What is there when the list comes into view counts as read.
    Q_INVOKABLE static void setOnScreen(bool isOnScreen);

Q_SIGNALS:
    void changed();

private:
    void follow();

    RowList rows_;
    // Declared after rows_, so that it is destroyed first and follow() can't reach rows that are
    // gone.
    Observation history_;
};
