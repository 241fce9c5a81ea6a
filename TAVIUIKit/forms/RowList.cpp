#include "TAVIUIKit/forms/RowList.h"

enum Role { Value = Qt::UserRole, Section, OpensSection, ClosesSection };

QHash<int, QByteArray> RowList::roleNames() const
{
    return {
        {Value, "modelData"}, {Section, "section"}, {OpensSection, "opensSection"}, {ClosesSection, "closesSection"}};
}

QVariant RowList::data(const QModelIndex &index, int role) const
{
    if (!checkIndex(index, CheckIndexOption::IndexIsValid))
        return {};
    const int i = index.row();
    switch (role) {
    case Value:
        return rows_[i].value;
    case Section:
        return rows_[i].section;
    case OpensSection:
        return i == 0 || rows_[i - 1].section != rows_[i].section;
    case ClosesSection:
        return i == rows_.size() - 1 || rows_[i + 1].section != rows_[i].section;
    }
    return {};
}

void RowList::set(const QList<Row> &all)
{
    QSet<QString> ids;
    QList<Row> rows;
    for (const auto &row : all) {
        if (!ids.contains(row.id))
            rows << row;
        ids << row.id;
    }
    keepOnly(rows);
    arrange(rows);
    if (!rows_.isEmpty())
        Q_EMIT dataChanged(index(0), index(rowCount() - 1), {Section, OpensSection, ClosesSection});
}

void RowList::keepOnly(const QList<Row> &rows)
{
    QSet<QString> staying;
    for (const auto &row : rows)
        staying << row.id;
    for (int last = rowCount() - 1; last >= 0; --last) {
        int first = last + 1;
        while (first > 0 && !staying.contains(rows_[first - 1].id))
            --first;
        if (first <= last) {
            beginRemoveRows({}, first, last);
            rows_.remove(first, last - first + 1);
            endRemoveRows();
            last = first;
        }
    }
}

void RowList::arrange(const QList<Row> &rows)
{
    QSet<QString> known;
    for (const auto &row : rows_)
        known << row.id;
    const auto isKnown = [&known](const Row &row) { return known.contains(row.id); };
    for (int i = 0; i < rows.size(); ++i) {
        if (!isKnown(rows[i])) {
            const int end = int(std::find_if(rows.begin() + i, rows.end(), isKnown) - rows.begin());
            beginInsertRows({}, i, end - 1);
            rows_.insert(i, end - i, {});
            std::copy(rows.begin() + i, rows.begin() + end, rows_.begin() + i);
            endInsertRows();
            i = end - 1;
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
        rows_[i].section = rows[i].section;
        if (rows_[i].value != rows[i].value) {
            rows_[i].value = rows[i].value;
            Q_EMIT dataChanged(index(i), index(i), {Value});
        }
    }
}
