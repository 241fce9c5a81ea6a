#pragma once

#include <QAbstractListModel>

/// The rows of a list that changes while it is shown. A Repeater or LazyList keeps the row of each id and moves it
/// to its new place; the row finds its value, a Q_GADGET record, as `modelData`.
///
///     class BypassSettingsModel : public QObject {
///         Q_PROPERTY(QAbstractListModel *domains READ domains CONSTANT)
class RowList : public QAbstractListModel {
    Q_OBJECT
public:
    struct Row {
        QString id;
        QVariant value;
        /// The heading in a LazyList. Neighbours with the same one stand together.
        QString section;
    };

    /// Replaces the rows. No two of them may have the same id.
    void set(const QList<Row> &rows);
    const QList<Row> &rows() const { return rows_; }

    int rowCount(const QModelIndex &parent = {}) const override { return parent.isValid() ? 0 : int(rows_.size()); }
    QVariant data(const QModelIndex &index, int role) const override;
    QHash<int, QByteArray> roleNames() const override;

private:
    void keepOnly(const QList<Row> &rows);
    void arrange(const QList<Row> &rows);

    QList<Row> rows_;
};
