#include "Platform/texts/Format.h"

#include "Platform/tasks/TaskErrors.h"
#include "Platform/texts/Direction.h"
#include "Platform/texts/Wording.h"

FormatArgument::FormatArgument(const std::exception_ptr &error) : value_(describe(error)) {}

namespace {

/// Flags, width and precision of a place: "-02.1".
struct Shape {
    QStringView flags;
    int width;
    int precision;
};

QString printed(double number, const Shape &shape, const QString &language)
{
    const int decimals = shape.precision < 0 ? 6 : shape.precision;
    return language.isEmpty() ? QString::number(number, 'f', decimals) : numberText(number, decimals, language);
}

QString printed(qint64 number, const Shape &shape, const QString &language)
{
    // Digits filled up with zeros are a clock's or a code's, not a count.
    return language.isEmpty() || shape.flags.contains(u'0') ? QString::number(number) : numberText(number, language);
}

QString printed(const QString &text, const Shape &shape, const QString &language)
{
    return isolated(shape.precision < 0 ? text : text.left(shape.precision), language);
}

QString padded(const QString &text, const Shape &shape)
{
    if (shape.flags.contains(u'-'))
        return text.leftJustified(shape.width);
    if (!shape.flags.contains(u'0'))
        return text.rightJustified(shape.width);
    const bool isNegative = text.startsWith(u'-');
    return (isNegative ? "-" : QString()) + text.mid(isNegative).rightJustified(shape.width - isNegative, u'0');
}

} // namespace

QString formatted(QStringView format, std::span<const FormatArgument> arguments, const QString &language)
{
    static const QRegularExpression place(
        "%(?:%|(?:(\\d{1,2})\\$)?([-0]*)(\\d{0,3})(?:\\.(\\d{1,2}))?(?:hh?|ll?|q|z)?([@sdiufg]))");
    QString result;
    qsizetype done = 0;
    size_t next = 0;
    for (auto matches = place.globalMatch(format.toString()); matches.hasNext();) {
        const auto match = matches.next();
        result += format.sliced(done, match.capturedStart() - done);
        done = match.capturedEnd();
        if (match.capturedLength(5) == 0) {
            result += u'%';
            continue;
        }
        const size_t index = match.capturedLength(1) ? match.capturedView(1).toUInt() - 1 : next++;
        if (index >= arguments.size()) {
            result += match.capturedView();
            continue;
        }
        const Shape shape{match.capturedView(2), match.capturedView(3).toInt(),
                          match.capturedLength(4) ? match.capturedView(4).toInt() : -1};
        result += padded(
            std::visit([&](const auto &value) { return printed(value, shape, language); }, arguments[index].value()),
            shape);
    }
    result += format.sliced(done);
    return result;
}
