#include "DevService/DevService.h"

#include "Platform/files/Files.h"
#include "Platform/process/Program.h"
#include "Platform/trust/Trust.h"
#include "Platform/trust/TrustRoots.h"

void Trouble::fields(JsonFields &json)
{
    json.defaulted(NAMED(host, path, direct, silent, delay));
    json(NAMED(cutAfter, status, code, error, engine));
}

static QJsonObject shippedContent()
{
    const auto shipped = Files::read(":/content.json");
    return shipped ? decode<QJsonObject>(*shipped) : QJsonObject();
}

// Members are built in the order of their declaration, so authority and content have to be
// declared before catalogue, which uses both.
DevService::DevService(const Memory &memory)
    : authority("DevService", memory.authority),
      signer(memory.primary, memory.backup),
      content(shippedContent()),
      catalogue(authority, decode<QList<VPNLocation>>(printJson(content["locations"])), memory.entryPort,
                memory.latePort),
      accounts(memory.accounts),
      emailCodes(memory.emailCodes),
      atStart_(memory),
      documents_(signDocuments())
{
    const auto identity = authority.issue(hosts);
    TestServerOptions options{.port = memory.apiPort};
    for (const auto &host : hosts) {
        auto &server = servers_.emplace_back(std::make_unique<TestServer>(identity, options));
        server->answer = [=, this](const Request &request) { return answer(host, request); };
        // The first server settles the port. Those after it listen on the address of the last host
        // with that same port, so the hosts differ by address alone.
        options = {.address = hosts.last(), .port = server->port()};
    }
    // Needs the running servers, since the settings name the port that they actually got.
    becomeTheBrandsService();

    addFixedReplies();
    operations_.on("POST /dev/trouble", [this](const Call &call) { troubles << decode<Trouble>(*call.request.body); });
    operations_.on("DELETE /dev/trouble", [this](const Call &) { troubles.clear(); });
    addSignIn();
    addIdentityProvider();
    addEmailCodes();
    addJoining();
    addAccount();
    addVPN();
    addLocations();
    addProtection();
    addBypass();
    addChat();
    addNodes();
}

Memory DevService::memory() const
{
    // Starts from what was given at the start, so the keys stay the same, and replaces what has
    // changed. The ports are the real ones, also where 0 had asked for a free one.
    auto memory = atStart_;
    memory.apiPort = servers_.front()->port();
    memory.entryPort = catalogue.server.port();
    memory.latePort = catalogue.lateServer.port();
    memory.accounts = accounts;
    memory.emailCodes = emailCodes;
    return memory;
}

QString DevService::engine()
{
    return QDir::cleanPath(QCoreApplication::applicationDirPath() + "/../DevService/libStandInEngine.so");
}

void DevService::addFixedReplies()
{
    const auto open = content["repliesToAnybody"].toObject();
    // Each handler keeps its own copy of the reply, because the object that is iterated here ends
    // with this method.
    for (auto reply = open.begin(); reply != open.end(); ++reply)
        operations_.on(reply.key(), [reply = QJsonValue(*reply)](const Call &) { return reply; });
    const auto personal = content["replies"].toObject();
    for (auto reply = personal.begin(); reply != personal.end(); ++reply) {
        operations_.on(reply.key(), [this, reply = QJsonValue(*reply)](const Call &call) {
            // Called only for its refusal of people who are not signed in; the reply is the same
            // for everybody else.
            accounts.signedIn(call);
            return reply;
        });
    }
}

void DevService::becomeTheBrandsService() const
{
    TrustRoots::shared().add(authority.certificate());
    auto &settings = Program::shared().settings;
    settings["APIBaseURL"] = origin() + Operations::base;
    settings["APIOrigin"] = origin();
    settings["APIFallbackHosts"] = hosts.last();
    // The pin belongs to the authority, so it fits whatever certificates it issues to the servers.
    settings["APIKeyPins"] = QJsonArray{QString::fromLatin1(publicKeyPin(authority.certificate()))};
    settings["EventsURL"] = origin() + Operations::base + "/client-events";
    settings["APIHostsMirror"] = origin() + "/api-hosts.json";
    settings["GoogleClientID"] = "dev-client";
    settings["GoogleAuthorizationURL"] = origin() + "/dev/google/authorize";
    settings["GoogleTokenURL"] = origin() + "/dev/google/token";
    settings["WidgetGeoHosts"] = QJsonArray{QUrl(origin()).authority() + "/dev"};
}

void DevService::joinOther(const QDir &folder)
{
    qputenv("BRAND_SETTINGS", QFile::encodeName(folder.filePath("settings.json")));
    qputenv("SSL_CERT_FILE", QFile::encodeName(folder.filePath("root.pem")));
}

void DevService::handOver(const QDir &folder, bool withEngine) const
{
    const auto write = [&](const QString &name, const QByteArray &content) {
        if (!Files::replace(folder.filePath(name), content))
            qFatal("Cannot write %s", qPrintable(folder.filePath(name)));
    };
    lendServiceAccount();
    // A copy, so that the engine's path reaches only the written file and not this process's own
    // settings.
    auto settings = Program::shared().settings;
    if (withEngine)
        settings["TunnelEngine"] = engine();
    write("settings.json", printJson(settings));
    write("root.pem", authority.certificate().toPem());
    // Sets the variables in this process, from which programs started later inherit them.
    joinOther(folder);
}

int DevService::asked(const QString &path) const
{
    int count = 0;
    for (const auto &server : servers_) {
        count += std::ranges::count_if(server->requests, [&](const Request &request) {
            // The query is cut off before comparing, so /x?a=1 counts for /x. An empty path counts
            // all requests.
            return path.isEmpty() || request.url.section('?', 0, 0) == Operations::whole(path);
        });
    }
    return count;
}

TestAnswer DevService::answer(const QString &host, const Request &request)
{
    // The first fitting trouble wins, in the order in which they were added. An empty host or path
    // fits all, and a path fits as a prefix. A direct trouble is passed over while a tunnel
    // carries the traffic.
    const auto trouble = std::ranges::find_if(troubles, [&](const Trouble &trouble) {
        return !trouble.engine && (trouble.host.isEmpty() || trouble.host == host)
            && (trouble.path.isEmpty() || request.url.startsWith(Operations::whole(trouble.path)))
            && !(trouble.direct && hasCarryingTunnel());
    });
    // The address for troubles is exempt, or one that fits everything could not be cleared again.
    if (trouble == troubles.end() || request.url == "/dev/trouble")
        return perform(request);
    if (trouble->silent)
        return {.silent = true};
    // With a status the operation is not run at all, so nothing changes. Without one it takes full
    // effect, and only its reply is delayed or cut.
    auto answer = trouble->status
        ? Operations::refuse(Refusal(*trouble->status, {.error = trouble->error, .code = trouble->code}))
        : perform(request);
    answer.delay = Seconds(trouble->delay);
    answer.cutAfter = trouble->cutAfter;
    return answer;
}

/// A reply may bring the next token along, long before the old one ends.
TestAnswer DevService::perform(const Request &request)
{
    // Runs before the token is checked: if the operation took the token back, as deleting the
    // account does, it no longer counts as ageing and gets no successor.
    auto answer = operations_.perform(request);
    const auto token = Call{.request = request}.token();
    if (answer.status == 200 && accounts.isAgeing(token) && !request.url.startsWith(Operations::whole("/auth/")))
        answer.headers.set("X-New-Token", accounts.successorOf(token));
    answered();
    return answer;
}
