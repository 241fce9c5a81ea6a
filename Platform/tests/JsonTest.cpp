#include "Platform/json/Json.h"

#include <gtest/gtest.h>

namespace {

enum class Colour { red, darkGreen };
const QStringList &textsOf(Colour)
{
    static const QStringList texts{"red", "dark_green"};
    return texts;
}

struct Part {
    QString id;
    std::optional<qint64> size;
    void fields(JsonFields &json);
    bool operator==(const Part &) const = default;
};
JSON_FIELDS(Part, id, size)

struct Thing {
    bool on = false;
    qint64 count = 0;
    std::optional<double> ratio;
    std::optional<QDateTime> made;
    std::optional<Colour> colour;
    quint16 port = 80;
    QStringList names = {"default"};
    QList<Part> parts;
    QMap<QString, Part> byName;
    QMap<QString, std::optional<QString>> texts;
    std::optional<Part> main;
    QJsonValue free;
    void fields(JsonFields &json);
};

void Thing::fields(JsonFields &json)
{
    json(NAMED(on, count, ratio, made, colour));
    json.defaulted("port", port);
    json.lenient("names", names);
    json.lenientEntries("parts", parts);
    json.lenientEntries("by_name", byName);
    json("main", main);
    json.defaulted(NAMED(texts, free));
}

std::string errorOf(const std::function<void()> &reading)
{
    try {
        reading();
    } catch (const JsonError &error) {
        return error.what();
    }
    return "no error";
}

Thing thing(const char *more)
{
    return decode<Thing>(QByteArray(R"({"on": true, "count": 5.0)") + more + "}", JsonDates::UtcText);
}

} // namespace

TEST(Json, ReadsTheFieldsThatAreThere)
{
    const auto bare = thing(R"(, "ratio": null, "unknown": [1])");
    EXPECT_TRUE(bare.on);
    EXPECT_EQ(bare.count, 5);
    EXPECT_FALSE(bare.ratio || bare.made || bare.colour || bare.main);
    EXPECT_EQ(bare.port, 80);
    EXPECT_EQ(bare.names, QStringList("default"));

    const auto full = thing(R"(, "ratio": 2, "made": "2025-03-01T12:00:05.250Z", "colour": "dark_green", "port": 443,
        "names": ["n"], "texts": {"de": "a", "fr": null}, "main": {"id": "m"}, "free": [1, {"a": null}])");
    EXPECT_EQ(full.ratio, 2.0);
    EXPECT_EQ(full.made, QDateTime(QDate(2025, 3, 1), QTime(12, 0, 5, 250), Qt::UTC));
    EXPECT_EQ(full.colour, Colour::darkGreen);
    EXPECT_EQ(full.port, 443);
    EXPECT_EQ(full.names, QStringList("n"));
    EXPECT_EQ(full.texts, (QMap<QString, std::optional<QString>>{{"de", "a"}, {"fr", {}}}));
    EXPECT_EQ(full.main, Part{"m"});
    EXPECT_EQ(full.free[1]["a"], QJsonValue());
}

TEST(Json, NeverConvertsAndSaysWhatIsWrong)
{
    const std::pair<const char *, const char *> cases[] = {
        {R"(, "on": 1)", "on: not a truth value"},
        {R"(, "on": null)", "on: not a truth value"},
        {R"(, "count": true)", "count: not an integer"},
        {R"(, "count": 5.5)", "count: not an integer"},
        {R"(, "count": "5")", "count: not an integer"},
        {R"(, "count": 1e30)", "count: not an integer"},
        {R"(, "ratio": false)", "ratio: not a number"},
        {R"(, "port": 70000)", "port: out of range"},
        {R"(, "colour": "pink")", "colour: not a known value"},
        {R"(, "main": {})", "main.id: missing"},
        {R"(, "texts": {"de": 1})", "texts.de: not a text"},
        {R"(, "made": "2025-03-01T12:00:05")", "made: Invalid date format: 2025-03-01T12:00:05"},
        {R"(, "made": "2025-03-01T12:00:05+01:00")", "made: Invalid date format: 2025-03-01T12:00:05+01:00"},
        {R"(, "made": "2025-02-30T12:00:05Z")", "made: Invalid date format: 2025-02-30T12:00:05Z"},
        {R"(, "made": 12)", "made: not a text"},
    };
    for (const auto &[json, error] : cases)
        EXPECT_EQ(errorOf([&] { thing(json); }), error) << json;
    EXPECT_EQ(errorOf([] { decode<QList<Part>>(R"([{"id": "a"}, {"id": "b", "size": "1"}])"); }),
              "[1].size: not an integer");
    EXPECT_EQ(errorOf([] { decode<Part>("[]"); }), "not an object");
}

TEST(Json, LenientFieldsFailAlone)
{
    const auto odd = thing(R"(, "names": ["a", 1], "parts": [{"id": "a"}, {"size": 1}, 7, {"id": "b"}],
        "by_name": {"x": {"id": "a"}, "y": 1})");
    EXPECT_EQ(odd.names, QStringList("default"));
    EXPECT_EQ(odd.parts, QList<Part>({{"a"}, {"b"}}));
    EXPECT_EQ(odd.byName.keys(), QStringList("x"));
    EXPECT_TRUE(thing(R"(, "parts": {"id": "a"})").parts.isEmpty());
}

TEST(Json, WritesWhatIsPresent)
{
    EXPECT_EQ(encode(Part{"a"}), R"({"id":"a"})");
    Thing thing{.on = true, .ratio = 2.0, .made = QDateTime(QDate(2001, 1, 1), QTime(0, 0, 1, 500), Qt::UTC)};
    thing.colour = Colour::darkGreen;
    thing.names.clear();
    thing.free = 4'200'000'000.0;
    EXPECT_EQ(encode(thing),
              R"({"by_name":{},"colour":"dark_green","count":0,"free":4200000000,"made":1.5,)"
              R"("names":[],"on":true,"parts":[],"port":80,"ratio":2,"texts":{}})");
    EXPECT_EQ(decode<Thing>(encode(thing)).made, thing.made);
    EXPECT_EQ(decode<Thing>(encode(thing, JsonDates::UtcText), JsonDates::UtcText).made, thing.made);
    thing.ratio = std::numeric_limits<double>::quiet_NaN();
    EXPECT_FALSE(encode(thing).contains("ratio"));
}

TEST(Json, KnowsSingleValuesAndRefusesWhatIsNoJson)
{
    EXPECT_EQ(decode<std::optional<Part>>("null"), std::nullopt);
    EXPECT_EQ(decode<qint64>(" 9007199254740993 "), 9007199254740993);
    EXPECT_EQ(decode<QStringList>(R"(["a"])"), QStringList("a"));
    EXPECT_EQ(encode(QString("a\n\"")), R"("a\n\"")");
    EXPECT_EQ(encode(9007199254740993), "9007199254740993");
    for (const auto *text : {"", "1, 2", "1],[2", "{", "{} x", "nil"})
        EXPECT_FALSE(tryDecode<QJsonValue>(text)) << text;
}
