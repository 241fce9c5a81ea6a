// Tunnel configurations, the entries that they lead to, locations and usage.

#include "DevService/DevService.h"
#include "TAVICore/catalogue/VPNEndpoint.h"
#include "TAVICore/connection/VPNConfigResponse.h"

namespace {

VPNAssignment assignmentTo(const VPNLocation &location, bool isChosen)
{
    return {location.group, location.city, location.countryCode, location.flag, isChosen ? "user" : "auto"};
}

/// Made up, the same for a day whenever it is asked for.
QJsonObject usageOf(const QDate &day)
{
    const qint64 received = 1'000'000 * (50 + day.toJulianDay() * 37 % 400);
    return {{"date", day.toString(Qt::ISODate)},
            {"rxBytes", received},
            {"txBytes", received / 8},
            {"totalBytes", received + received / 8},
            {"vpnSeconds", received / 100'000}};
}

/// As if the account had begun with the first of the days that the chart shows.
QJsonObject usageUntil(const QDate &today)
{
    qint64 received = 0, sent = 0, seconds = 0;
    for (int ago = 0; ago < 30; ++ago) {
        const auto day = usageOf(today.addDays(-ago));
        received += day["rxBytes"].toInteger();
        sent += day["txBytes"].toInteger();
        seconds += day["vpnSeconds"].toInteger();
    }
    const auto latest = usageOf(today);
    return {{"success", true},
            {"totalTimeSeconds", seconds},
            {"todayTimeSeconds", latest["vpnSeconds"]},
            {"totalVolumeBytes", QString::number(received + sent)},
            {"todayVolumeBytes", QString::number(latest["totalBytes"].toInteger())},
            {"bytesReceived", received},
            {"bytesSent", sent},
            {"totalConnections", 12}};
}

} // namespace

VPNEntriesCredentials DevService::credentialsOf(const Accounts::Account &account)
{
    return {"user-" + QString::number(account.profile.id), account.configToken};
}

QString DevService::configLink(const Accounts::Account &account, const VPNEntry &entry) const
{
    const auto credentials = credentialsOf(account);
    const auto label = QString::fromLatin1(QUrl::toPercentEncoding(*entry.location));
    // The resolvers are those that filter. Links to entries take them from this one, which therefore names no entry.
    return QStringLiteral("trusttunnel://%1:%2@%3:%4?addrs=%5&dns=192.0.2.53&dns_fallback=192.0.2.54#%6")
        .arg(credentials.username, credentials.password, entry.name, QString::number(entry.port),
             entry.addresses.join(','), label);
}

QJsonObject DevService::signDocuments() const
{
    const auto now = Operations::now().toSecsSinceEpoch();
    const auto document = [&](const char *purpose, const char *key, const QJsonArray &content) {
        // Programs remember the version of the last one, also of an earlier run.
        return decode<QJsonObject>(signer.envelope(
            {{"purpose", purpose}, {"v", now / 60}, {"issued", now}, {"expires", now + 30 * 86400}, {key, content}}));
    };
    // Entries in reserve may have no private addresses, only names that lead there.
    QJsonArray reserve;
    for (auto entry : catalogue.entries.entries) {
        entry.addresses = {entry.name + ':' + QString::number(entry.port)};
        reserve << writeJson(entry, JsonDates::UtcText);
    }
    return {{"apiHosts", document("tavi-api-hosts", "hosts", {QJsonObject{{"host", "api.localhost"}}})},
            {"vpnEntries", document("tavi-vpn-entries", "entries", reserve)}};
}

void DevService::addVPN()
{
    operations_.on("GET /vpn/config", [this](const Call &call) {
        const auto &account = accounts.signedIn(call);
        if (const auto count = accounts.devicesOf(account).size(); count > Accounts::deviceLimit)
            throw Refusal(403, {.reason = "device_limit", .limit = Accounts::deviceLimit, .current = count});
        const auto asked = call.query("location");
        const auto &location = catalogue.location(asked.isEmpty() ? account.group : asked);
        VPNConfigResponse reply{.success = true,
                                .subscriptionUrl = origin() + "/api/vpn/subscription/" + account.configToken
                                    + "?location=" + location.group,
                                .peer = VPNPeerInfo{account.profile.id, true},
                                .protocols = VPNProtocolsInfo{true},
                                .assignedGroup = location.group,
                                .policy = VPNClientPolicy(),
                                .assignment = assignmentTo(location, !account.group.isEmpty()),
                                .entries = catalogue.entries};
        reply.entries->credentials = credentialsOf(account);
        auto json = writeJson(reply, JsonDates::UtcText).toObject();
        for (auto document = documents_.begin(); document != documents_.end(); ++document)
            json.insert(document.key(), *document);
        return json;
    });
    operations_.on("GET /api-hosts.json", [this](const Call &) { return documents_["apiHosts"].toObject(); });

    operations_.on("GET /vpn/config/updates", [this](const Call &call) {
        const auto &account = accounts.signedIn(call);
        auto block = catalogue.entries;
        if (call.query("v").toLongLong() == block.v)
            return QJsonObject{{"success", true}, {"unchanged", true}, {"v", block.v}};
        block.credentials = credentialsOf(account);
        auto json = writeJson(block, JsonDates::UtcText).toObject();
        json["success"] = true;
        return json;
    });
    operations_.on("GET /vpn/net-lists", [this](const Call &) {
        const auto &block = catalogue.entries;
        VPNNetListsResponse lists{{.relays = block.relays,
                                   .directBlocked = block.directBlocked,
                                   .directBlockedByNet = block.directBlockedByNet,
                                   .relayDead = block.relayDead,
                                   .relayDrain = block.relayDrain}};
        lists.success = true;
        lists.country = "NL";
        return lists;
    });

    // Who knows the address may read the list: no token goes there.
    operations_.on("GET /api/vpn/subscription/*", [this](const Call &call) {
        const auto &account = accounts.withConfigToken(call.item);
        const auto &entry = catalogue.entryFor(call.query("location"));
        TestAnswer list{.body = configLink(account, entry).toUtf8() + '\n'};
        list.headers.set("Content-Type", "text/plain");
        list.headers.set("X-TAVI-Served-Group", *entry.group);
        list.headers.set("profile-title", "DevService");
        return list;
    });
    operations_.on("POST /subscription/by-config-token", [this](const Call &call) {
        auto usage = usageUntil(Operations::now().date());
        usage["ownerEmail"] = *accounts.withConfigToken(call.text("configToken")).profile.email;
        return usage;
    });
}

void DevService::addLocations()
{
    operations_.on("GET /vpn/locations", [this](const Call &call) {
        const auto &group = accounts.signedIn(call).group;
        VPNLocationsResponse reply{.success = true,
                                   .locations = catalogue.locations,
                                   .defaultGroup = catalogue.locations.first().group,
                                   .locationsVersion = "1"};
        if (!group.isEmpty())
            reply.selectedGroup = group;
        for (auto &location : reply.locations)
            location.isAssigned = location.group == catalogue.location(group).group;
        return reply;
    });
    operations_.on("POST /vpn/location", [this](const Call &call) {
        auto &chosen = accounts.signedIn(call).group;
        // No group stands for the service's own choice.
        const auto group = call.text("group");
        const auto &location = catalogue.location(group);
        if (!group.isEmpty() && location.group != group)
            throw Refusal(404, "LOCATION_UNKNOWN", "There is no such location");
        if (!location.isSelectable.value_or(true))
            throw Refusal(409, "LOCATION_UNAVAILABLE", "This location can't be chosen now");
        const bool isOther = &location != &catalogue.location(std::exchange(chosen, group));
        return VPNLocationSelectResponse{true, VPNLocationBrief{location.city, location.countryCode}, isOther};
    });
    // What a running tunnel asks: whether it should move, or where to when its node is dead.
    operations_.on("GET /vpn/assignment", [this](const Call &call) {
        const auto &location = catalogue.location(accounts.signedIn(call).group);
        const auto applied = call.query("applied").remove(".localhost");
        if (call.query("nodeUnreachable") == "1") {
            const auto &other = catalogue.locations[applied == catalogue.locations.first().group ? 1 : 0];
            accounts.signedIn(call).group = other.group;
            return QJsonObject{{"success", true}, {"replacementStatus", "given"}, {"replacement", other.group}};
        }
        return QJsonObject{{"success", true},         {"group", location.group},
                           {"appliedGroup", applied}, {"refetchConfig", applied != location.group},
                           {"reconnect", "now"},      {"locationsVersion", "1"}};
    });

    operations_.on("GET /api/vpn/endpoints", [this](const Call &) {
        const auto &entry = catalogue.entries.entries.first();
        return VPNEndpointsResponse{.endpoints = {{entry.name, entry.port}}, .parallelProbeCount = 2};
    });
    operations_.on("GET /diagnostics/targets", [this](const Call &) {
        QJsonArray targets;
        for (const auto &entry : catalogue.entries.entries)
            targets << QJsonObject{{"targetId", *entry.group},
                                   {"host", "127.0.0.1"},
                                   {"port", entry.port},
                                   {"sni", entry.name},
                                   {"location", *entry.location}};
        auto download = targets.first().toObject();
        download["path"] = "/100000";
        download["bytes"] = 100'000;
        return QJsonObject{
            {"ttlSec", 3600}, {"locations", targets}, {"public", QJsonArray{targets.first()}}, {"dataProbe", download}};
    });
    operations_.on("GET /vpn/usage-stats", [this](const Call &call) {
        accounts.signedIn(call);
        return usageUntil(Operations::now().date());
    });
    operations_.on("GET /api/vpn/analytics/me/daily", [this](const Call &call) {
        accounts.signedIn(call);
        const auto today = Operations::now().date();
        QJsonArray series;
        for (int ago = std::clamp(call.query("days").toInt(), 1, 366) - 1; ago >= 0; --ago)
            series << usageOf(today.addDays(-ago));
        return QJsonObject{{"series", series}};
    });
}
