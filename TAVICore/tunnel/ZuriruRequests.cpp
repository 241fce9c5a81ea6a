/*
 * Sends the tunnel's requests and reads their replies. ofSignedIn() takes the token and user id
 * from the shared keychain; ask() puts the token on a request, while fetchList() sends neither
 * token nor device id. Both go through sendZuriruRequest(), which tries a stored direct address
 * before the hosts. Both check again, once the answer is there, that the same person is still
 * signed in, and drop the answer otherwise. The free functions at the end turn replies into
 * values, with nothing for what can't be used.
 */
#include "TAVICore/tunnel/ZuriruRequests.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/json/Json.h"
#include "Platform/process/Program.h"
#include "TAVICore/brand/AppGroup.h"
#include "TAVICore/brand/BrandInfo.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"
#include "TAVICore/hosts/APIHosts.h"
#include "TAVICore/hosts/CertificatePinningDelegate.h"
#include "TAVICore/hosts/DirectIPHTTPClient.h"

static void stampClientHeaders(Request &request)
{
    const auto &program = Program::shared();
    request.headers.set("X-TAVI-Source", ClientPolicy::sourceTag());
    BrandInfo::stampAppBundle(request);
    request.headers.set("User-Agent", "TAVIONE-macOS/1.0");
    // An unknown version or build is left out rather than sent as an empty header.
    if (!program.version.isEmpty())
        request.headers.set("X-App-Version", program.version);
    if (!program.build.isEmpty())
        request.headers.set("X-App-Build", program.build);
}

static constexpr auto directIPKey = "vpnBackendDirectIP";

QString ZuriruTransport::directIP()
{
    return AppGroup::defaults().get(directIPKey, QString());
}

void ZuriruTransport::setDirectIP(const QString &address)
{
    AppGroup::defaults().set(directIPKey, address);
}

Task<std::optional<Response>> sendZuriruRequest(Request request, ZuriruTransport transport)
{
    stampClientHeaders(request);
    request.timeLimit = transport.idleLimit;
    request.route = transport.route;
    // The address is read anew for each request, so a change by setDirectIP() counts from the next
    // one on.
    if (const auto ip = ZuriruTransport::directIP(); !ip.isEmpty()) {
        try {
            // Whatever HTTP status comes back from the direct address is an answer and ends the
            // matter. Only a URLError leads on to the hosts, and only when fallBack is set;
            // without it the caller gets nothing.
            co_return co_await DirectIPHTTPClient::shared().perform(request, ip, transport.directLimit);
        } catch (const URLError &) {
            if (!transport.fallBack)
                co_return std::nullopt;
            transport.fallBack("the direct address " + ip + " did not answer — trying the usual way");
        }
    }
    auto &hosts = APIHosts::shared();
    // The session carries the hosts' route, whereas the transport's own route travels in the
    // request. The total limit holds for this way alone; the direct one has directLimit.
    Session session({.idleLimit = transport.idleLimit,
                     .totalLimit = transport.totalLimit,
                     .trust = CertificatePinningDelegate(),
                     .route = hosts.route,
                     .isOwnHost = APIHosts::isOwnHost});
    try {
        co_return co_await hosts.data(request, &session);
    } catch (const URLError &) {
        co_return std::nullopt;
    }
}

std::optional<ZuriruRequests> ZuriruRequests::ofSignedIn(ZuriruTransport transport)
{
    const auto token = SharedAuthKeychain::getToken();
    if (!token)
        return std::nullopt;
    // The epoch_ member is made here together with the object, so it belongs to the same moment as
    // the token and user id copied below.
    ZuriruRequests requests;
    requests.transport_ = std::move(transport);
    requests.token_ = *token;
    requests.userId_ = SharedAuthKeychain::bestUserId();
    return requests;
}

Task<std::optional<Response>> ZuriruRequests::ask(QString path) const
{
    Request request{.url = BrandInfo::apiBaseURL() + path};
    try {
        request.headers.set("Authorization", "Bearer " + token_);
        request.headers.set("Accept", "application/json");
        if (const auto deviceId = namesDevice ? zuriruDeviceId() : std::nullopt)
            request.headers.set("X-Device-Id", *deviceId);
    } catch (const URLError &) {
        // A URLError while the headers are put together counts as no answer, and nothing is sent.
        co_return std::nullopt;
    }
    const auto response = co_await sendZuriruRequest(request, transport_);
    // Checked after the wait, because the person may have signed out while the request was under
    // way.
    co_return isCurrent() ? response : std::nullopt;
}

Task<std::optional<QString>> ZuriruRequests::fetchList(QString url) const
{
    const auto response = co_await sendZuriruRequest({.url = url}, transport_);
    // Without takesAnyStatus only 200 counts; a 204 or a 404 gives no list, even if it has a body.
    const bool counts = response && (takesAnyStatus || response->status == 200);
    if (!counts || !response->body.isValidUtf8() || !isCurrent())
        co_return std::nullopt;
    co_return QString::fromUtf8(response->body);
}

bool ZuriruRequests::isCurrent() const
{
    // The epoch knows nothing of what another program did.
    return epoch_.isCurrent() && SharedAuthKeychain::getToken() && SharedAuthKeychain::bestUserId() == userId_;
}

std::optional<QString> zuriruDeviceId()
{
    const auto id = Keychain::shared().read(SharedAuthKeychain::commonItem("deviceId")).secret;
    return id.isEmpty() ? std::nullopt : std::optional(QString::fromUtf8(id));
}

// Values are percent-encoded, names are taken as they are. The items a = "x y" and b = "" give
// "/vpn/assignment?a=x%20y"; with no value at all there is no question mark either.
QString assignmentPath(const QList<std::pair<QString, QString>> &query)
{
    QStringList items;
    for (const auto &[name, value] : query) {
        if (!value.isEmpty())
            items << name + '=' + QString::fromLatin1(QUrl::toPercentEncoding(value));
    }
    return items.isEmpty() ? "/vpn/assignment" : "/vpn/assignment?" + items.join('&');
}

std::optional<QJsonObject> objectOf(const std::optional<Response> &response)
{
    return response && response->status == 200 ? tryDecode<QJsonObject>(response->body) : std::nullopt;
}

// When both spellings are there, "subscriptionUrl" wins, even if it holds no text. A missing key,
// another JSON type or an address without a host, such as "/list", gives nothing.
std::optional<QString> subscriptionUrlOf(const QJsonObject &reply)
{
    const auto url = reply[reply.contains("subscriptionUrl") ? "subscriptionUrl" : "subscription_url"].toString();
    return QUrl(url, QUrl::StrictMode).host().isEmpty() ? std::nullopt : std::optional(url);
}
