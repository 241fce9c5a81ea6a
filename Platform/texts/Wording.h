#pragma once

/// Numbers, dates and names as a person writes them: in the language in use, unless another is given.
/// Moments are seconds since 1970, shown in the person's time zone.

/// "1,234,567"
QString numberText(qint64 number, const QString &language = {});
QString numberText(double number, int decimals, const QString &language = {});
/// A pattern that stays as it is in every language: "yyyy-MM-dd HH:mm".
QString dateText(double moment, const QString &pattern, const QString &language = {});
/// The parts that the template names, in the language's own order: "dMMM" gives "Mar 5" or "5. März".
QString dateTextFromTemplate(double moment, const QString &parts, const QString &language = {});
/// "5 min. ago", "in 2 hr.", "now"
QString relativeTimeText(double moment, double now, const QString &language = {});
/// The name of a country by its two-letter code; empty when there is none.
QString regionName(const QString &code, const QString &language = {});
/// "a, b, and c"
QString listText(const QStringList &items, const QString &language = {});
