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
///         json.lenient("platform", platform);
///     }
///
/// A field is a bool, an integer, a double, a QString, a QDateTime, an enumeration with texts, a record,
/// a QList or a QMap by QString of these, or a QJsonValue or QJsonObject where anything goes. Types are
/// never converted, and keys without a field are ignored. What is absent is left out when written.
class JsonFields {
public:
    JsonFields(const QJsonObject &object, JsonReading &reading) : object_(object), reading_(&reading) {}
    explicit JsonFields(JsonDates dates) : dates_(dates) {}

    /// Must be there, unless it is an std::optional.
    template <class T> void operator()(const char *key, T &field) { take(QLatin1StringView(key), field); }

    /// Keeps its value when the key is absent or null.
    template <class T> void defaulted(const char *key, T &field)
    {
        if (!isReading() || has(key))
            take(QLatin1StringView(key), field);
    }

    /// Keeps its value when the key is absent, null or malformed. Says whether it took a new one.
    template <class T> bool lenient(const char *key, T &field)
    {
        if (!isReading())
            take(QLatin1StringView(key), field);
        T value{};
        if (!readAlone(key, value))
            return false;
        field = std::move(value);
        return true;
    }

    /// A lenient list or map that drops its malformed entries one by one. Gives their number.
    template <class T> qsizetype lenientEntries(const char *key, QList<T> &list)
    {
        if (!isReading())
            take(QLatin1StringView(key), list);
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
    template <class T> void lenientEntries(const char *key, QMap<QString, T> &map)
    {
        if (!isReading())
            take(QLatin1StringView(key), map);
        QMap<QString, JsonEntry<T>> entries;
        if (!readAlone(key, entries))
            return;
        map.clear();
        for (auto entry = entries.begin(); entry != entries.end(); ++entry) {
            if (entry->value)
                map.insert(entry.key(), std::move(*entry->value));
        }
    }

    /// For the few records that do more than take their fields as they come.
    bool isReading() const { return reading_; }

    /// For JSON_FIELDS: the names as they stand in the source.
    template <class... T> void members(const char *names, T &...fields) { (take(nextName(names), fields), ...); }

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
    /// Reads a value whose faults harm nothing else. False when there is none, and when writing.
    template <class T> bool readAlone(const char *key, T &value) const
    {
        if (!isReading() || !has(key))
            return false;
        JsonReading alone{reading_->dates};
        return readJson(object_.value(QLatin1StringView(key)), value, alone);
    }
    bool has(const char *key) const;
    static QLatin1StringView nextName(const char *&names);

    QJsonObject object_;
    JsonReading *reading_ = nullptr;
    JsonDates dates_ = JsonDates::SecondsSince2001;
    bool whole_ = true;
};

#define JSON_FIELDS(Record, ...)                                                                                       \
    void Record::fields(JsonFields &json)                                                                              \
    {                                                                                                                  \
        json.members(#__VA_ARGS__, __VA_ARGS__);                                                                       \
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
