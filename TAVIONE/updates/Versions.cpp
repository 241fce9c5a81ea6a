#include "TAVIONE/updates/Versions.h"

static QList<qint64> numbersOf(const QString &version)
{
    QList<qint64> numbers;
    for (const auto &piece : version.split('.', Qt::SkipEmptyParts))
        numbers << (piece == piece.trimmed() ? piece.toLongLong() : 0);
    return numbers;
}

bool isVersionLessThan(const QString &one, const QString &other)
{
    auto first = numbersOf(one), second = numbersOf(other);
    first.resize(std::max(first.size(), second.size()));
    second.resize(first.size());
    return first < second;
}
