#pragma once

#include "Platform/json/JsonValues.h"

/// The fields of a record, on their way from or to JSON. The record is a plain struct that names its
/// fields once, for both directions:
///
///     class JsonFields;
///     struct Device {
///         QString id;                      // required
///         std::optional<QString> platform; // absent, or null
///         void fields(JsonFields &json);
///     };
///
/// and, in the .cpp, where the keys are the members' names,
///
///     JSON_FIELDS(Device, id, platform)
///
/// or else
///
///     void Device::fields(JsonFields &json)
///     {
///         json("device_id", id);
///         json.lenient(NAMED(platform, version));
///     }
///
/// A field is a bool, an integer, a double, a QString, a QDateTime, an enumeration with texts, a record,
/// a QList or a QMap by QString of these, or a QJsonValue or QJsonObject where anything goes. Types are
/// never converted, and keys without a field are ignored. What is absent is left out when written.
class JsonFields {
public:
    JsonFields(const QJsonObject &object, JsonReading &reading) : object_(object), reading_(&reading) {}
    explicit JsonFields(JsonDates dates) : dates_(dates) {}

    /// Must be there, unless they are std::optional.
    template <class... T> void operator()(const char *keys, T &...fields) { (take(next(keys), fields), ...); }

    /// Keep their values when they are absent or null.
    template <class... T> void defaulted(const char *keys, T &...fields) { (takeIfAny(next(keys), fields), ...); }

    /// Keep their values when they are absent, null or malformed. Says whether all were read.
    template <class... T> bool lenient(const char *keys, T &...fields)
    {
        bool all = true;
        ((all &= takeAlone(next(keys), fields)), ...);
        return all;
    }

    /// Lenient lists or maps that drop their malformed entries one by one. Gives the number of these.
    template <class... T> qsizetype lenientEntries(const char *keys, T &...fields)
    {
        qsizetype dropped = 0;
        ((dropped += takeEntries(next(keys), fields)), ...);
        return dropped;
    }

    /// Whether the record is being read. Few records need to know: those that do more than take their fields as they
    /// come.
    bool isReading() const { return reading_; }

    // These two are for the codec.
    bool isWhole() const { return whole_; }
    const QJsonObject &written() const { return object_; }

private:
    template <class T> void take(QLatin1StringView key, T &field)
    {
        if (!isReading())
            object_.insert(key, writeJson(field, dates_));
        else if (whole_ && !readJson(object_.value(key), field, *reading_))
            whole_ = reading_->failIn("." + key);
    }

    template <class T> void takeIfAny(QLatin1StringView key, T &field)
    {
        if (!isReading() || has(key))
            take(key, field);
    }

    template <class T> bool takeAlone(QLatin1StringView key, T &field)
    {
        if (!isReading())
            take(key, field);
        T value{};
        if (!readAlone(key, value))
            return false;
        field = std::move(value);
        return true;
    }

    template <class T> qsizetype takeEntries(QLatin1StringView key, QList<T> &list)
    {
        if (!isReading())
            take(key, list);
        QList<JsonEntry<T>> entries;
        if (!readAlone(key, entries))
            return 0;
        list.clear();
        for (auto &entry : entries) {
            if (entry.value)
                list << std::move(*entry.value);
        }
        return entries.size() - list.size();
    }

    template <class T> qsizetype takeEntries(QLatin1StringView key, QMap<QString, T> &map)
    {
        if (!isReading())
            take(key, map);
        QMap<QString, JsonEntry<T>> entries;
        if (!readAlone(key, entries))
            return 0;
        map.clear();
        for (auto entry = entries.begin(); entry != entries.end(); ++entry) {
            if (entry->value)
                map.insert(entry.key(), std::move(*entry->value));
        }
        return entries.size() - map.size();
    }

    /// Reads a value whose faults harm nothing else. False when there is none, and when writing.
    template <class T> bool readAlone(QLatin1StringView key, T &value) const
    {
        if (!isReading() || !has(key))
            return false;
        JsonReading alone{reading_->dates};
        return readJson(object_.value(key), value, alone);
    }

    bool has(QLatin1StringView key) const;
    /// The first of several keys with commas between them, which is taken off.
    static QLatin1StringView next(const char *&keys);

    QJsonObject object_;
    JsonReading *reading_ = nullptr;
    JsonDates dates_ = JsonDates::SecondsSince2001;
    bool whole_ = true;
};

/// Members whose names are their keys.
#define NAMED(...) #__VA_ARGS__, __VA_ARGS__

#define JSON_FIELDS(Record, ...)                                                                                       \
    void Record::fields(JsonFields &json)                                                                              \
    {                                                                                                                  \
        json(NAMED(__VA_ARGS__));                                                                                      \
    }

template <class T>
concept JsonRecord = requires(T record, JsonFields &json) { record.fields(json); };

template <JsonRecord T> bool readJson(const QJsonValue &json, T &record, JsonReading &reading)
{
    QJsonObject object;
    if (!readJson(json, object, reading))
        return false;
    JsonFields fields(object, reading);
    record.fields(fields);
    return fields.isWhole();
}
template <JsonRecord T> QJsonValue writeJson(const T &record, JsonDates dates)
{
    JsonFields fields(dates);
    const_cast<T &>(record).fields(fields);
    return fields.written();
}
