#include "TAVIUIKit/forms/RowList.h"

QVariant RowList::data(const QModelIndex &index, int role) const
{
    return role == Qt::UserRole && checkIndex(index, CheckIndexOption::IndexIsValid) ? rows_[index.row()].value
                                                                                     : QVariant();
}

void RowList::set(const QList<Row> &rows)
{
    QSet<QString> staying;
    for (const auto &row : rows)
        staying << row.id;
    for (int i = int(rows_.size()) - 1; i >= 0; --i) {
        if (!staying.contains(rows_[i].id)) {
            beginRemoveRows({}, i, i);
            rows_.removeAt(i);
            endRemoveRows();
        }
    }

    QSet<QString> known;
    for (const auto &row : rows_)
        known << row.id;
    for (int i = 0; i < rows.size(); ++i) {
        if (!known.contains(rows[i].id)) {
            beginInsertRows({}, i, i);
            rows_.insert(i, rows[i]);
            endInsertRows();
            continue;
        }
        int from = i;
        while (rows_[from].id != rows[i].id)
            ++from;
        if (from != i) {
            beginMoveRows({}, from, from, {}, i);
            rows_.move(from, i);
            endMoveRows();
        }
        if (rows_[i].value != rows[i].value) {
            rows_[i].value = rows[i].value;
            Q_EMIT dataChanged(index(i), index(i));
        }
    }
}
