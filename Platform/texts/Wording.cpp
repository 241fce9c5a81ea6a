#include "Platform/texts/Wording.h"

#include "Platform/texts/Texts.h"

#include <unicode/dtptngen.h>
#include <unicode/listformatter.h>
#include <unicode/numberformatter.h>
#include <unicode/reldatefmt.h>
#include <unicode/simpletz.h>
#include <unicode/smpdtfmt.h>

namespace {

icu::Locale localeOf(const QString &language)
{
    UErrorCode status = U_ZERO_ERROR;
    QString tag = (language.isEmpty() ? Texts::shared().language.get() : language).section('.', 0, 0);
    auto locale = icu::Locale::forLanguageTag(tag.replace('_', '-').toStdString(), status);
    if (U_FAILURE(status) || !*locale.getLanguage())
        return icu::Locale::getEnglish();
    // As our table has them. ICU 76 takes Western ones unless a country is named.
    if (locale.getLanguage() == std::string_view("ar"))
        locale.setUnicodeKeywordValue("nu", "arab", status);
    return locale;
}

QString fromIcu(const icu::UnicodeString &text)
{
    return QString(reinterpret_cast<const QChar *>(text.getBuffer()), text.length());
}

icu::UnicodeString toIcu(const QString &text)
{
    return icu::UnicodeString(reinterpret_cast<const char16_t *>(text.utf16()), int(text.size()));
}

QString dateText(double moment, const icu::UnicodeString &pattern, const icu::Locale &locale, const QString &zone = {})
{
    UErrorCode status = U_ZERO_ERROR;
    icu::SimpleDateFormat format(pattern, locale, status);
    // ICU keeps the zone that the program began in, and knows zones as they were when it was released.
    auto date = QDateTime::fromSecsSinceEpoch(qint64(moment));
    if (!zone.isEmpty())
        date = date.toTimeZone(QTimeZone(zone.toLatin1()));
    format.setTimeZone(icu::SimpleTimeZone(date.offsetFromUtc() * 1000, icu::UnicodeString()));
    icu::UnicodeString text;
    return U_FAILURE(status) ? QString() : fromIcu(format.format(moment * 1000, text));
}

} // namespace

QString numberText(qint64 number, const QString &language)
{
    UErrorCode status = U_ZERO_ERROR;
    return fromIcu(
        icu::number::NumberFormatter::withLocale(localeOf(language)).formatInt(number, status).toString(status));
}

QString numberText(double number, int decimals, const QString &language)
{
    UErrorCode status = U_ZERO_ERROR;
    return fromIcu(icu::number::NumberFormatter::withLocale(localeOf(language))
                       .precision(icu::number::Precision::fixedFraction(decimals))
                       .formatDouble(number, status)
                       .toString(status));
}

QString dateText(double moment, const QString &pattern, const QString &language)
{
    return dateText(moment, toIcu(pattern), localeOf(language));
}

QString dateTextFromTemplate(double moment, const QString &parts, const QString &language, const QString &zone)
{
    // Finding a pattern takes a third of a millisecond, and lists ask for it with every row.
    thread_local QHash<std::pair<std::string, QString>, icu::UnicodeString> patterns;
    const auto locale = localeOf(language);
    auto &pattern = patterns[{locale.getName(), parts}];
    if (pattern.isEmpty()) {
        UErrorCode status = U_ZERO_ERROR;
        const std::unique_ptr<icu::DateTimePatternGenerator> generator(
            icu::DateTimePatternGenerator::createInstance(locale, status));
        if (U_SUCCESS(status))
            pattern = generator->getBestPattern(toIcu(parts), status);
    }
    return dateText(moment, pattern, locale, zone);
}

QString dayAndTimeText(double moment, double now, const QString &language)
{
    const auto dayOf = [](double moment) { return QDateTime::fromSecsSinceEpoch(qint64(moment)).date(); };
    const qint64 days = dayOf(now).daysTo(dayOf(moment));
    if (std::abs(days) > 1)
        return dateTextFromTemplate(moment, "yMMMdjm", language);
    UErrorCode status = U_ZERO_ERROR;
    const icu::RelativeDateTimeFormatter formatter(localeOf(language), status);
    icu::UnicodeString day, text;
    formatter.format(double(days), UDAT_REL_UNIT_DAY, day, status);
    return fromIcu(
        formatter.combineDateAndTime(day, toIcu(dateTextFromTemplate(moment, "jm", language)), text, status));
}

QString relativeTimeText(double moment, double now, const QString &language, UnitNames names)
{
    constexpr std::pair<double, URelativeDateTimeUnit> units[] = {
        {365 * 86400., UDAT_REL_UNIT_YEAR}, {30 * 86400., UDAT_REL_UNIT_MONTH}, {7 * 86400., UDAT_REL_UNIT_WEEK},
        {86400., UDAT_REL_UNIT_DAY},        {3600., UDAT_REL_UNIT_HOUR},        {60., UDAT_REL_UNIT_MINUTE},
        {1., UDAT_REL_UNIT_SECOND}};
    const double distance = moment - now;
    const auto unit = std::ranges::find_if(
        units, [&](const auto &unit) { return std::abs(distance) >= unit.first || unit.first == 1; });
    const double count = std::trunc(distance / unit->first);

    UErrorCode status = U_ZERO_ERROR;
    const icu::RelativeDateTimeFormatter formatter(localeOf(language), nullptr,
                                                   names == UnitNames::Full ? UDAT_STYLE_LONG : UDAT_STYLE_SHORT,
                                                   UDISPCTX_CAPITALIZATION_NONE, status);
    icu::UnicodeString text;
    if (count == 0)
        formatter.format(UDAT_DIRECTION_PLAIN, UDAT_ABSOLUTE_NOW, text, status);
    else
        formatter.formatNumeric(count, unit->second, text, status);
    return fromIcu(text);
}

QString regionName(const QString &code, const QString &language)
{
    icu::UnicodeString name;
    const icu::Locale region("", code.toLatin1().constData());
    region.getDisplayCountry(localeOf(language), name);
    const QString text = fromIcu(name);
    return text.compare(code, Qt::CaseInsensitive) == 0 ? QString() : text;
}

QString listText(const QStringList &items, const QString &language)
{
    UErrorCode status = U_ZERO_ERROR;
    const std::unique_ptr<icu::ListFormatter> formatter(icu::ListFormatter::createInstance(localeOf(language), status));
    std::vector<icu::UnicodeString> parts;
    for (const auto &item : items)
        parts.push_back(toIcu(isolated(item, localeOf(language).getLanguage())));
    icu::UnicodeString text;
    if (U_SUCCESS(status))
        formatter->format(parts.data(), int(parts.size()), text, status);
    return fromIcu(text);
}
