#pragma once

#include "Platform/values/EnumTexts.h"

// How each type that stands in a record is read and written. Nobody but JsonFields.h and Json.h uses this
// directly. What is written as undefined is left out.

/// Dates are seconds since 2001 in our own files, and UTC text in the service's replies.
enum class JsonDates { SecondsSince2001, UtcText };

/// What goes along while a text is read: the form of its dates, and what was wrong, and where.
struct JsonReading {
    JsonDates dates;
    QString fault;
    QString path;

    /// Both give false, for the reader to return.
    bool fail(const QJsonValue &json, const QString &what);
    bool failIn(const QString &step);
    QString message() const;
};

bool readJson(const QJsonValue &json, bool &value, JsonReading &reading);
bool readJson(const QJsonValue &json, qint64 &value, JsonReading &reading);
bool readJson(const QJsonValue &json, double &value, JsonReading &reading);
bool readJson(const QJsonValue &json, QString &value, JsonReading &reading);
bool readJson(const QJsonValue &json, QDateTime &value, JsonReading &reading);
bool readJson(const QJsonValue &json, QJsonArray &value, JsonReading &reading);
bool readJson(const QJsonValue &json, QJsonObject &value, JsonReading &reading);
bool readJson(const QJsonValue &json, QJsonValue &value, JsonReading &reading);

template <class T>
concept JsonPlain = std::convertible_to<T, QJsonValue> && !(std::is_arithmetic_v<T> && !std::same_as<T, bool>);
template <JsonPlain T> QJsonValue writeJson(const T &value, JsonDates)
{
    return value;
}
QJsonValue writeJson(double value, JsonDates dates);
QJsonValue writeJson(const QDateTime &value, JsonDates dates);

template <class T>
concept JsonInteger = std::integral<T> && !std::same_as<T, bool>;
template <JsonInteger T> bool readJson(const QJsonValue &json, T &value, JsonReading &reading)
{
    qint64 whole = 0;
    if (!readJson(json, whole, reading))
        return false;
    value = T(whole);
    return std::in_range<T>(whole) || reading.fail(json, "out of range");
}
template <JsonInteger T> QJsonValue writeJson(T value, JsonDates)
{
    return qint64(value);
}

template <EnumWithTexts E> bool readJson(const QJsonValue &json, E &value, JsonReading &reading)
{
    const auto known = fromText<E>(json.toString());
    value = known.value_or(value);
    return known || reading.fail(json, "not a known value");
}
template <EnumWithTexts E> QJsonValue writeJson(E value, JsonDates)
{
    return textOf(value);
}

template <class T> bool readJson(const QJsonValue &json, std::optional<T> &value, JsonReading &reading)
{
    return json.isNull() || json.isUndefined() || readJson(json, value.emplace(), reading);
}
template <class T> QJsonValue writeJson(const std::optional<T> &value, JsonDates dates)
{
    return value ? writeJson(*value, dates) : QJsonValue(QJsonValue::Undefined);
}

template <class T> bool readJson(const QJsonValue &json, QList<T> &list, JsonReading &reading)
{
    QJsonArray array;
    if (!readJson(json, array, reading))
        return false;
    list.clear();
    list.reserve(array.size());
    for (const auto &entry : std::as_const(array)) {
        if (!readJson(entry, list.emplaceBack(), reading))
            return reading.failIn(QStringLiteral("[%1]").arg(list.size() - 1));
    }
    return true;
}
template <class T> QJsonValue writeJson(const QList<T> &list, JsonDates dates)
{
    QJsonArray array;
    for (const auto &entry : list)
        array.append(writeJson(entry, dates));
    return array;
}

template <class T> bool readJson(const QJsonValue &json, QMap<QString, T> &map, JsonReading &reading)
{
    QJsonObject object;
    if (!readJson(json, object, reading))
        return false;
    map.clear();
    for (auto entry = object.constBegin(); entry != object.constEnd(); ++entry) {
        if (!readJson(entry.value(), map[entry.key()], reading))
            return reading.failIn("." + entry.key());
    }
    return true;
}
template <class T> QJsonValue writeJson(const QMap<QString, T> &map, JsonDates dates)
{
    QJsonObject object;
    for (auto entry = map.begin(); entry != map.end(); ++entry)
        object.insert(entry.key(), writeJson(entry.value(), dates));
    return object;
}

/// An entry of a list or map that may be malformed without harm to the others.
template <class T> struct JsonEntry {
    std::optional<T> value;
};
template <class T> bool readJson(const QJsonValue &json, JsonEntry<T> &entry, JsonReading &reading)
{
    JsonReading quiet{reading.dates};
    if (!readJson(json, entry.value.emplace(), quiet))
        entry.value.reset();
    return true;
}
