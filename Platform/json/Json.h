#pragma once

#include "Platform/json/JsonFields.h"

/// Says what was wrong with a text, and where: "devices[3].lastActive: missing".
class JsonError : public std::exception {
public:
    explicit JsonError(const QString &text) : text_(text.toUtf8()) {}
    const char *what() const noexcept override { return text_.constData(); }

private:
    QByteArray text_;
};

/// Any JSON, single values included. Throws JsonError.
QJsonValue parseJson(const QByteArray &text);
/// Compact, without line breaks.
QByteArray printJson(const QJsonValue &value);

/// Reads JSON of the service, of other programs or of our own files into a record (see JsonFields), or a
/// list or map of records. Throws JsonError.
template <class T> T decode(const QByteArray &text, JsonDates dates = JsonDates::SecondsSince2001)
{
    JsonReading reading{dates};
    T value{};
    if (!readJson(parseJson(text), value, reading))
        throw JsonError(reading.message());
    return value;
}

/// Gives nothing where decode() throws: for files and defaults, which may be missing, damaged or old.
template <class T> std::optional<T> tryDecode(const QByteArray &text, JsonDates dates = JsonDates::SecondsSince2001)
{
    try {
        return decode<T>(text, dates);
    } catch (const JsonError &) {
        return std::nullopt;
    }
}

/// A stored list, of which a malformed entry costs only itself.
template <class T> QList<T> tryDecodeEntries(const QByteArray &text, JsonDates dates = JsonDates::SecondsSince2001)
{
    QList<T> list;
    for (auto &entry : tryDecode<QList<JsonEntry<T>>>(text, dates).value_or(QList<JsonEntry<T>>())) {
        if (entry.value)
            list << std::move(*entry.value);
    }
    return list;
}

template <class T> QByteArray encode(const T &value, JsonDates dates = JsonDates::SecondsSince2001)
{
    return printJson(writeJson(value, dates));
}

/// A value for a QJsonObject put together on the spot, which leaves out what is absent:
///
///     QJsonObject{{"group", toJson(group)}}
template <class T> QJsonValue toJson(const T &value)
{
    return writeJson(value, JsonDates::SecondsSince2001);
}
