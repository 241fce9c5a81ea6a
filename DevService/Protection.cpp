// What the person filters, and what goes past the tunnel.

#include "DevService/DevService.h"

#include <QBuffer>
#include <QImage>

namespace {

/// The parts of a change that are objects themselves are taken in key by key.
void merge(QJsonObject &object, const QJsonObject &change)
{
    for (auto part = change.begin(); part != change.end(); ++part) {
        auto inner = object[part.key()].toObject();
        if (part->isObject())
            merge(inner, part->toObject());
        object[part.key()] = part->isObject() ? QJsonValue(inner) : *part;
    }
}

bool isDomain(const QString &text)
{
    return text.contains('.') && !text.startsWith('.') && !text.contains(' ');
}

} // namespace

void DevService::addProtection()
{
    const auto stateOf = [this](const Call &call) -> QJsonObject & {
        auto &state = accounts.signedIn(call).protection;
        if (state.isEmpty())
            state = content["protection"].toObject();
        return state;
    };
    operations_.on("GET /api/account/protection", [=](const Call &call) { return stateOf(call); });
    operations_.on("PUT /api/account/protection", [=](const Call &call) {
        auto &state = stateOf(call);
        for (auto part = call.body.begin(); part != call.body.end(); ++part) {
            if (part->isBool())
                merge(state, {{part.key(), QJsonObject{{"enabled", *part}, {"chosen", true}}}});
        }
        merge(state, {{"countries", call.body["countries"].toObject()}});
        return state;
    });
    operations_.on("POST /api/account/protection/exceptions", [=](const Call &call) {
        auto &state = stateOf(call);
        auto exceptions = state["exceptions"].toArray();
        if (!isDomain(call.text("domain")))
            throw Refusal(400, "DOMAIN_INVALID", "This is no domain");
        if (exceptions.size() >= state["exceptionsLimit"].toInt())
            throw Refusal(409, "EXCEPTIONS_LIMIT", "There are as many exceptions as there may be");
        exceptions.prepend(QJsonObject{{"domain", call.body["domain"]},
                                       {"ads", call.body["ads"]},
                                       {"trackers", call.body["trackers"]},
                                       {"source", call.body["source"]}});
        state["exceptions"] = exceptions;
        return state;
    });
    operations_.on("POST /api/account/protection/exceptions/delete", [=](const Call &call) {
        auto &state = stateOf(call);
        QJsonArray kept;
        for (const auto &exception : state["exceptions"].toArray()) {
            if (!call.flag("all") && exception.toObject()["domain"] != call.body["domain"])
                kept << exception;
        }
        state["exceptions"] = kept;
        return state;
    });
    operations_.on("POST /api/account/protection/stats", [=](const Call &call) {
        const auto days = call.body["days"].toArray();
        stateOf(call)["days"] = days;
        return QJsonObject{{"accepted", days.size()}, {"skipped", 0}};
    });
    operations_.on("GET /api/account/protection/safari-rules", [this](const Call &call) {
        TestAnswer rules{.body = printJson(content["safariRules"])};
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
        settings["domains"] = domains;
        accounts.signedIn(call).bypass = settings;
        auto reply = settings;
        reply["data"] = settings;
        reply["rejected"] = rejected;
        return reply;
    });
    operations_.on("GET /api/icons/*", [](const Call &call) {
        QImage icon(64, 64, QImage::Format_RGB32);
        icon.fill(QColor::fromHsv(int(qHash(call.item) % 360), 160, 200));
        TestAnswer answer;
        QBuffer buffer(&answer.body);
        icon.save(&buffer, "PNG");
        answer.headers.set("Content-Type", "image/png");
        return answer;
    });
}
