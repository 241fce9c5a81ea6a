// What the person filters, and what goes past the tunnel.

#include "DevService/DevService.h"

#include <QBuffer>
#include <QImage>

namespace {

/// The parts of a change that are objects themselves are taken in key by key.
void merge(QJsonObject &object, const QJsonObject &change)
{
    for (auto part = change.begin(); part != change.end(); ++part) {
        // Begins with what is there, so keys that the change doesn't name stay: {"a": {"x": 1,
        // "y": 2}} changed by {"a": {"y": 3}} gives {"a": {"x": 1, "y": 3}}. Arrays and plain
        // values are replaced whole.
        auto inner = object[part.key()].toObject();
        if (part->isObject())
            merge(inner, part->toObject());
        object[part.key()] = part->isObject() ? QJsonValue(inner) : *part;
    }
}

/// Adds all numbers, at any depth.
void add(QJsonObject &sum, const QJsonObject &counts)
{
    for (auto count = counts.begin(); count != counts.end(); ++count) {
        // Texts are passed over, so a day's "date" doesn't get into the total. {"n": 2, "c":
        // {"de": 1}} and {"n": 3, "c": {"de": 4}} add up to {"n": 5, "c": {"de": 5}}.
        if (count->isDouble()) {
            sum[count.key()] = sum.value(count.key()).toInteger() + count->toInteger();
        } else if (count->isObject()) {
            // toObject() gives a copy, so the sum has to be put back afterwards.
            auto inner = sum.value(count.key()).toObject();
            add(inner, count->toObject());
            sum[count.key()] = inner;
        }
    }
}

/// The person's settings, with the statistics of all devices.
QJsonObject stateOf(const Accounts::Account &account, const Call &call)
{
    // The person's own day, as the program names it: in the body if the request has one, or else
    // in the query.
    const auto today = call.request.body ? call.text("today") : call.query("today");
    QJsonArray days;
    QJsonArray daysByCountry;
    QJsonObject ofToday;
    QJsonObject total;
    for (const auto &date : account.blocked.keys()) {
        QJsonObject day{{"date", date}};
        // Under a date, `blocked` has one set of counts for each device.
        for (const auto &ofDevice : account.blocked[date])
            add(day, ofDevice);
        // The total and today's copy are taken while the day still has its "byCountry"; after the
        // take() below, the countries would be missing from both.
        add(total, day);
        if (date == today)
            ofToday = day;
        auto byCountry = day.take("byCountry").toObject();
        byCountry["date"] = date;
        days << day;
        daysByCountry << byCountry;
    }
    auto state = account.protection;
    // take() moves the countries out of today and the total, so they stand only here and not again
    // in the merge below. Without counts for today, its part is empty.
    state["byCountry"] = QJsonObject{{"today", ofToday.take("byCountry").toObject()},
                                     {"days", daysByCountry},
                                     {"total", total.take("byCountry").toObject()}};
    // Merged into a copy of the settings: the statistics are not stored with them, and keys that
    // the settings have under "today" or "total" stay where the sums have none.
    merge(state, {{"today", ofToday}, {"days", days}, {"total", total}});
    return state;
}

// Keeps the order of the others. The domain has to match exactly, and one that isn't in the list
// changes nothing.
QJsonArray exceptionsWithout(const QString &domain, const QJsonObject &settings)
{
    QJsonArray kept;
    for (const auto &exception : settings["exceptions"].toArray()) {
        if (exception.toObject()["domain"] != domain)
            kept << exception;
    }
    return kept;
}

// A rough check: "example.com" passes, while "localhost", ".com" and an empty text do not.
bool isDomain(const QString &text)
{
    return text.contains('.') && !text.startsWith('.') && !text.contains(' ');
}

} // namespace

void DevService::addProtection()
{
    // Gives a new account the settings from content.json at its first use. It returns a reference,
    // so what the operations change stays in the account.
    const auto accountOf = [this](const Call &call) -> Accounts::Account & {
        auto &account = accounts.signedIn(call);
        if (account.protection.isEmpty())
            account.protection = content["protection"].toObject();
        return account;
    };
    operations_.on("GET /api/account/protection", [=](const Call &call) { return stateOf(accountOf(call), call); });
    operations_.on("PUT /api/account/protection", [=](const Call &call) {
        auto &account = accountOf(call);
        for (auto part = call.body.begin(); part != call.body.end(); ++part) {
            // A switch comes as a bare value and is stored as an object: {"ads": false} sets
            // "enabled" and "chosen" under "ads" to false, and leaves its other keys. Of the
            // values that are not booleans, only "countries" is taken in.
            if (part->isBool())
                merge(account.protection, {{part.key(), QJsonObject{{"enabled", *part}, {"chosen", *part}}}});
        }
        // Without "countries" in the body this merges an empty object, and countries chosen before
        // stay.
        merge(account.protection, {{"countries", call.body["countries"].toObject()}});
        return stateOf(account, call);
    });
    operations_.on("POST /api/account/protection/exceptions", [=](const Call &call) {
        auto &account = accountOf(call);
        // Taken out before the limit is checked, so an exception can be changed when the list is
        // full: with a limit of 5 and five entries, a known domain leaves 4 and passes, while a
        // new one meets 5 and is refused. The changed one moves to the front.
        auto exceptions = exceptionsWithout(call.text("domain"), account.protection);
        if (!isDomain(call.text("domain")))
            throw Refusal(400, "DOMAIN_INVALID", "This is no domain");
        if (exceptions.size() >= account.protection["exceptionsLimit"].toInt())
            throw Refusal(409, "EXCEPTIONS_LIMIT", "There are as many exceptions as there may be");
        exceptions.prepend(QJsonObject{{"domain", call.body["domain"]},
                                       {"ads", call.body["ads"]},
                                       {"trackers", call.body["trackers"]},
                                       {"addedAt", Operations::now().toString(Qt::ISODate)},
                                       {"source", call.body["source"]}});
        account.protection["exceptions"] = exceptions;
        return stateOf(account, call);
    });
    operations_.on("POST /api/account/protection/exceptions/delete", [=](const Call &call) {
        auto &account = accountOf(call);
        // With "all" set, a domain in the same request doesn't matter.
        const auto kept = call.flag("all") ? QJsonArray() : exceptionsWithout(call.text("domain"), account.protection);
        account.protection["exceptions"] = kept;
        return stateOf(account, call);
    });
    operations_.on("POST /api/account/protection/stats", [this](const Call &call) {
        auto &blocked = accounts.signedIn(call).blocked;
        const auto days = call.body["days"].toArray();
        for (const auto &day : days)
            blocked[day[u"date"].toString()][call.deviceId()] = day.toObject();
        return QJsonObject{{"accepted", days.size()}, {"skipped", 0}};
    });
    operations_.on("GET /api/account/protection/safari-rules", [this](const Call &call) {
        accounts.signedIn(call);
        TestAnswer rules{.body = printJson(content["safariRules"])};
        // Made from the content, so it changes with the rules. The quotes belong to an ETag, and
        // the program sends them back with it.
        const auto tag = '"' + QString::number(qHash(rules.body)) + '"';
        if (call.request.headers.value("If-None-Match") == tag)
            return TestAnswer{.status = 304};
        rules.headers.set("ETag", tag);
        return rules;
    });
}

void DevService::addBypass()
{
    operations_.on("GET /vpn/bypass-settings", [this](const Call &call) {
        auto &settings = accounts.signedIn(call).bypass;
        // A reference, so the defaults are stored in the account at the first reading.
        if (settings.isEmpty())
            settings = {{"enabled", true}, {"zones", QJsonArray{"ru", "рф"}}, {"domainsOff", QJsonArray()}};
        return settings;
    });
    // One reply for those who want the settings back, and for those who ask what became of them.
    operations_.on("PUT /vpn/bypass-settings", [this](const Call &call) {
        auto settings = call.body;
        QJsonArray domains;
        QJsonArray rejected;
        for (const auto &domain : settings["domains"].toArray())
            (isDomain(domain.toString()) ? domains : rejected) << domain;
        // Only accepted domains are stored. The rest of the body is kept as it came and replaces
        // the earlier settings whole; nothing is merged.
        settings["domains"] = domains;
        accounts.signedIn(call).bypass = settings;
        // Has the settings at the top and again under "data". The rejected domains are only
        // reported, not stored.
        auto reply = settings;
        reply["data"] = settings;
        reply["rejected"] = rejected;
        return reply;
    });
    operations_.on("GET /api/icons/*", [](const Call &call) {
        QImage icon(64, 64, QImage::Format_RGB32);
        // The colour follows from the item, so one name keeps its icon. The remainder is a hue
        // from 0 to 359, the range that fromHsv() takes.
        icon.fill(QColor::fromHsv(int(qHash(call.item) % 360), 160, 200));
        TestAnswer answer;
        QBuffer buffer(&answer.body);
        icon.save(&buffer, "PNG");
        answer.headers.set("Content-Type", "image/png");
        return answer;
    });
}
