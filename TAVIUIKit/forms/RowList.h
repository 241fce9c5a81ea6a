#pragma once

#include <QAbstractListModel>

/// The rows of a list that changes while it is shown. The markup's Repeaters keep the row of each id and move it
/// to its new place; it finds the value as `modelData`.
///
///     class BypassSettingsModel : public QObject {
///         Q_PROPERTY(QAbstractListModel *domains READ domains CONSTANT)
class RowList : public QAbstractListModel {
    Q_OBJECT
public:
    struct Row {
        QString id;
        QVariant value;
    };

    /// Ids must differ.
    void set(const QList<Row> &rows);
    const QList<Row> &rows() const { return rows_; }

    int rowCount(const QModelIndex &parent = {}) const override { return parent.isValid() ? 0 : int(rows_.size()); }
    QVariant data(const QModelIndex &index, int role) const override;
    QHash<int, QByteArray> roleNames() const override { return {{Qt::UserRole, "modelData"}}; }

private:
    QList<Row> rows_;
};
