// The entries' end of the stand-in engine's tunnels.

#include "DevService/DevService.h"
#include "Platform/process/Program.h"

#include <QUdpSocket>

void DevService::addNodes()
{
    for (auto *server : {&catalogue.server, &catalogue.lateServer}) {
        // A node refuses no datagram, as long as it answers.
        const auto datagrams = std::make_shared<QUdpSocket>();
        // Has the same number as the server's TCP port. The answer below holds the socket, which
        // therefore stays bound as long as that answer is in place.
        datagrams->bind(QHostAddress::LocalHost, server->port());
        // Copies the earlier answer before it is replaced: requests for other paths still go
        // there, and reading it from the server later would make this function call itself.
        server->answer = [this, datagrams, other = server->answer](const Request &request) {
            if (request.url != NodeLine::path)
                return other(request);
            // The request is copied into the function, which runs after this answer has returned.
            return TestAnswer{.takeOver = [=, this](QTcpSocket &line) { openTunnel(request, line); }};
        };
    }
    operations_.on("GET /vpn/alive", [this](const Call &) {
        TestAnswer answer;
        answer.headers.set("X-TAVI-Via-Zuriru", hasCarryingTunnel() ? "1" : "0");
        return answer;
    });
    // Through a tunnel one seems to be where it ends.
    const auto whereabouts = [this] {
        const auto &entries = catalogue.entries.entries;
        // The connected tunnel that was opened first decides. Where none is, or its node is no
        // entry's name, the caller's own address and the place from content.json stay.
        const auto exit = std::ranges::find(entries, tunnels().value(0), &VPNEntry::name);
        auto place = content["repliesToAnybody"]["GET /ip-info"].toObject();
        place["ip"] = callersAddress;
        if (exit != entries.end()) {
            const auto &location = catalogue.location(exit->group.value_or(""));
            // By the entry's position in the catalogue: the third one, at index 2, gives
            // 192.88.99.102.
            place["ip"] = QString("192.88.99.%1").arg(100 + (exit - entries.begin()));
            place["city"] = location.city;
            place["country"] = location.country;
            place["countryCode"] = location.countryCode;
        }
        return QJsonValue(place);
    };
    operations_.on("GET /ip-info", [=](const Call &) { return whereabouts(); });
    operations_.on("GET /dev/geoip", [=](const Call &) {
        const auto place = whereabouts();
        return QJsonObject{{"ip", place["ip"]},
                           {"country_code", place["countryCode"]},
                           {"country", place["country"]},
                           {"city", place["city"]},
                           {"organization", place["isp"]}};
    });
}

void DevService::lendServiceAccount() const
{
    const QString user = "channel-user";
    auto &settings = Program::shared().settings;
    // The same "user:password" text with which admits() compares a tunnel's credentials as a
    // whole.
    settings["ServiceAccount"] = user + ':' + atStart_.channelPassword;
    settings["ServiceAccountMarkers"] = QJsonArray{user};
    settings["ServiceEndpoints"] =
        QJsonArray{QJsonObject{{"domain", Catalogue::address}, {"port", catalogue.server.port()}}};
}

void DevService::openTunnel(const Request &request, QTcpSocket &line)
{
    // Drops the scheme before the first space; the rest is Base64 of "name:password".
    const auto credentials = QByteArray::fromBase64(request.headers.value("Authorization").section(' ', 1).toLatin1());
    if (!admits(QString::fromUtf8(credentials))) {
        line.write(NodeLine::line(NodeLine::denied));
        return;
    }
    const auto node = request.headers.value("Host");
    // Looks for trouble anew at each answer, so a change of `troubles` shows on an open tunnel
    // with its next line.
    const auto answer = [this, node, &line] {
        const auto trouble = troubleAt(node);
        line.write(NodeLine::line(trouble ? textOf(*trouble) : NodeLine::fine));
    };
    answer();
    QObject::connect(&line, &QTcpSocket::readyRead, [answer, &line] {
        // One answer for each complete line, whatever it says. The step of the loop reads the
        // answered line away; without it the loop would not end. Half a line waits for its rest.
        for (; line.canReadLine(); line.readLine())
            answer();
    });
    // Drops the tunnels whose sockets are deleted. One that is closed but not yet deleted stays in
    // the list, and tunnels() passes over it.
    tunnels_.removeIf([](const auto &tunnel) { return !tunnel.second; });
    tunnels_.append({node, &line});
}

bool DevService::admits(const QString &credentials)
{
    if (Program::shared().settings.value("ServiceAccount") == credentials)
        return true;
    try {
        // Everything after the first colon is the configToken, which finds the account. The name
        // before it must also be the one that credentialsOf() gives this account.
        const auto own = credentialsOf(accounts.withConfigToken(credentials.section(':', 1)));
        return own.username == credentials.section(':', 0, 0);
    } catch (const Refusal &) {
        return false;
    }
}

bool DevService::hasCarryingTunnel() const
{
    // One open tunnel without trouble is enough; with no tunnel at all this is false.
    return std::ranges::any_of(tunnels(), [this](const QString &node) { return !troubleAt(node); });
}

std::optional<EngineTrouble> DevService::troubleAt(const QString &node) const
{
    for (const auto &trouble : troubles) {
        // The first match in the list wins. Troubles of the API, which have no `engine`, are
        // passed over here.
        if (trouble.engine && (trouble.host.isEmpty() || trouble.host == node))
            return trouble.engine;
    }
    return std::nullopt;
}

QStringList DevService::tunnels() const
{
    QStringList nodes;
    for (const auto &[node, line] : tunnels_) {
        if (line && line->state() == QTcpSocket::ConnectedState)
            nodes << node;
    }
    return nodes;
}
