#pragma once

/// Numbers, dates and names as a person writes them: in the language in use, unless another is given.
/// Moments are seconds since 1970, shown in the person's time zone.

/// "1,234,567"
QString numberText(qint64 number, const QString &language = {});
QString numberText(double number, int decimals, const QString &language = {});
/// A pattern that stays as it is in every language: "yyyy-MM-dd HH:mm".
QString dateText(double moment, const QString &pattern, const QString &language = {});
/// The parts that the template names, in the language's own order: "dMMM" gives "Mar 5" or "5. März". A zone is
/// named like "Asia/Yerevan".
QString dateTextFromTemplate(double moment, const QString &parts, const QString &language = {},
                             const QString &zone = {});
/// "today, 2:07 PM", and beyond yesterday and tomorrow "Mar 5, 2026, 2:07 PM"
QString dayAndTimeText(double moment, double now, const QString &language = {});

enum class UnitNames { Short, Full };
/// "5 min. ago", "in 2 hr.", "now"; or "5 minutes ago"
QString relativeTimeText(double moment, double now, const QString &language = {}, UnitNames names = UnitNames::Short);
/// The name of a country by its two-letter code; empty when there is none.
QString regionName(const QString &code, const QString &language = {});
/// "a, b, and c"
QString listText(const QStringList &items, const QString &language = {});
