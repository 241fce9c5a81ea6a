/*
 * Turns durations and byte counts into short texts and tests the form of an e-mail address.
 * Fractions of a second are cut off, not rounded.
 */
#include "TAVICore/language/Formatting.h"

#include "Platform/texts/Texts.h"

QString formatDuration(double seconds)
{
    const auto whole = qint64(seconds);
    if (whole < 3600)
        return formatted(u"%02d:%02d", whole / 60, whole % 60);
    // 3909 seconds give 1, 65 % 60 = 5 and 9, so "01:05:09".
    return formatted(u"%02d:%02d:%02d", whole / 3600, whole / 60 % 60, whole % 60);
}

QString formatShortDuration(double seconds)
{
    const auto whole = qint64(seconds);
    if (whole < 60)
        return localized("duration_seconds", whole);
    // Leftover seconds are dropped: 119 seconds show as 1 minute.
    if (whole < 3600)
        return localized("duration_minutes", whole / 60);
    return localized("duration_hours_minutes", whole / 3600, whole / 60 % 60);
}

QString sizeText(qint64 bytes)
{
    // Units are powers of 1024: 1572864 bytes are 1.50 megabytes, and 0 bytes are 0.00 kilobytes.
    const auto in = [bytes](int unit) { return QString::number(double(bytes) / unit, 'f', 2); };
    if (bytes >= 1 << 30)
        return localized("unit_gigabytes", in(1 << 30));
    return bytes >= 1 << 20 ? localized("unit_megabytes", in(1 << 20)) : localized("unit_kilobytes", in(1 << 10));
}

bool isValidEmail(const QString &text)
{
    static const QRegularExpression address(R"(\A[A-Z0-9a-z._%+-]+@[A-Za-z0-9.-]+\.[A-Za-z]{2,64}\z)");
    return address.match(text).hasMatch();
}
