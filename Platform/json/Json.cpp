#include "Platform/json/Json.h"

namespace {

/// The beginning of 2001, in seconds since 1970.
constexpr double year2001 = 978'307'200;

} // namespace

bool JsonReading::fail(const QJsonValue &json, const QString &what)
{
    fault = json.isUndefined() ? QStringLiteral("missing") : what;
    path.clear();
    return false;
}

bool JsonReading::failIn(const QString &step)
{
    path.prepend(step);
    return false;
}

QString JsonReading::message() const
{
    return path.isEmpty() ? fault : path.mid(path.startsWith('.')) + ": " + fault;
}

bool readJson(const QJsonValue &json, bool &value, JsonReading &reading)
{
    value = json.toBool();
    return json.isBool() || reading.fail(json, "not a truth value");
}

bool readJson(const QJsonValue &json, qint64 &value, JsonReading &reading)
{
    value = json.toInteger();
    // Only what is no integer gives the default.
    return json.toInteger(1) == value || reading.fail(json, "not an integer");
}

bool readJson(const QJsonValue &json, double &value, JsonReading &reading)
{
    value = json.toDouble();
    return json.isDouble() || reading.fail(json, "not a number");
}

bool readJson(const QJsonValue &json, QString &value, JsonReading &reading)
{
    value = json.toString();
    return json.isString() || reading.fail(json, "not a text");
}

bool readJson(const QJsonValue &json, QDateTime &value, JsonReading &reading)
{
    if (reading.dates == JsonDates::SecondsSince2001) {
        value = QDateTime::fromMSecsSinceEpoch(std::llround((json.toDouble() + year2001) * 1000), Qt::UTC);
        return json.isDouble() || reading.fail(json, "not a date");
    }
    QString text;
    if (!readJson(json, text, reading))
        return false;
    static const QRegularExpression form("^\\d{4}-\\d\\d-\\d\\dT\\d\\d:\\d\\d:\\d\\d(\\.\\d{3})?Z\\z");
    value = form.match(text).hasMatch() ? QDateTime::fromString(text, Qt::ISODateWithMs) : QDateTime();
    return value.isValid() || reading.fail(json, "Invalid date format: " + text);
}

bool readJson(const QJsonValue &json, QJsonArray &value, JsonReading &reading)
{
    value = json.toArray();
    return json.isArray() || reading.fail(json, "not a list");
}

bool readJson(const QJsonValue &json, QJsonObject &value, JsonReading &reading)
{
    value = json.toObject();
    return json.isObject() || reading.fail(json, "not an object");
}

bool readJson(const QJsonValue &json, QJsonValue &value, JsonReading &reading)
{
    value = json;
    return !json.isUndefined() || reading.fail(json, {});
}

QJsonValue writeJson(double value, JsonDates)
{
    // There is no JSON for the others.
    return std::isfinite(value) ? QJsonValue(value) : QJsonValue(QJsonValue::Undefined);
}

QJsonValue writeJson(const QDateTime &value, JsonDates dates)
{
    if (dates == JsonDates::UtcText)
        return value.toUTC().toString(Qt::ISODateWithMs);
    return value.toMSecsSinceEpoch() / 1000.0 - year2001;
}

bool JsonFields::has(QLatin1StringView key) const
{
    const auto value = object_.value(key);
    return !value.isUndefined() && !value.isNull();
}

QLatin1StringView JsonFields::next(const char *&keys)
{
    const char *const begin = keys;
    while (*keys && *keys != ',')
        ++keys;
    const QLatin1StringView first(begin, keys);
    while (*keys == ',' || *keys == ' ')
        ++keys;
    return first;
}

QJsonValue parseJson(const QByteArray &text)
{
    // QJsonDocument knows no single values at the top.
    QJsonParseError error;
    const QByteArray byteOrderMark = "\xEF\xBB\xBF";
    const auto content = text.startsWith(byteOrderMark) ? text.sliced(byteOrderMark.size()) : text;
    const auto document = QJsonDocument::fromJson('[' + content + ']', &error);
    if (error.error != QJsonParseError::NoError)
        throw JsonError(QStringLiteral("No JSON: %1 at byte %2").arg(error.errorString()).arg(error.offset));
    const auto array = document.array();
    if (array.size() != 1)
        throw JsonError(QStringLiteral("No JSON: %1 values").arg(array.size()));
    return array.first();
}

QByteArray printJson(const QJsonValue &value)
{
    return QJsonDocument(QJsonArray{value}).toJson(QJsonDocument::Compact).sliced(1).chopped(1);
}
