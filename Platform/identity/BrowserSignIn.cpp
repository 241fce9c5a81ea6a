#include "Platform/identity/BrowserSignIn.h"

#include "Platform/desktop/Desktop.h"
#include "Platform/http/Session.h"
#include "Platform/tasks/Promise.h"

#include <QRandomGenerator>
#include <QTcpServer>
#include <QTcpSocket>
#include <QUrlQuery>

namespace {

constexpr auto urlSafe = QByteArray::Base64UrlEncoding | QByteArray::OmitTrailingEquals;

QString randomText()
{
    std::array<quint32, 8> words{};
    QRandomGenerator::system()->fillRange(words.data(), words.size());
    return QByteArray(reinterpret_cast<const char *>(words.data()), sizeof words).toBase64(urlSafe);
}

QByteArray formOf(const QMap<QString, QString> &fields)
{
    QByteArrayList pairs;
    for (const auto &[name, value] : fields.asKeyValueRange()) {
        if (!value.isEmpty())
            pairs << name.toLatin1() + '=' + QUrl::toPercentEncoding(value);
    }
    return pairs.join('&');
}

/// Waits for the browser's return. Any program or page can knock here, so only what bears the state counts.
class Loopback {
public:
    Loopback(QString state, QString farewell) : state_(std::move(state)), farewell_(std::move(farewell))
    {
        if (!server_.listen(QHostAddress::LocalHost))
            throw BrowserSignInError("no port for the browser's answer");
        QObject::connect(&server_, &QTcpServer::newConnection, [this] {
            while (auto *socket = server_.nextPendingConnection()) {
                socket->setReadBufferSize(longestRequest);
                QObject::connect(socket, &QTcpSocket::readyRead, [=, this] { read(*socket); });
                QObject::connect(socket, &QTcpSocket::disconnected, socket, &QObject::deleteLater);
            }
        });
    }

    QString url() const { return QStringLiteral("http://127.0.0.1:%1/").arg(server_.serverPort()); }

    const Promise<QUrlQuery> answer;

private:
    static constexpr qint64 longestRequest = 64 * 1024;

    void read(QTcpSocket &socket) const
    {
        if (!socket.peek(longestRequest).contains("\r\n\r\n"))
            return;
        const QUrlQuery query(QUrl::fromEncoded(socket.readAll().split(' ').value(1)));
        const bool isOurs = query.queryItemValue("state") == state_;
        socket.write(isOurs ? "HTTP/1.1 200 OK" : "HTTP/1.1 404 Not Found");
        socket.write("\r\nContent-Type: text/html; charset=utf-8\r\nConnection: close\r\n\r\n");
        if (isOurs) {
            socket.write("<!doctype html><meta name=color-scheme content='light dark'>"
                         "<p dir=auto style='font: 1.2em sans-serif; text-align: center; margin-top: 30vh'>"
                         + farewell_.toHtmlEscaped().toUtf8());
            answer.finish(query);
        }
        socket.flush();
        socket.disconnectFromHost();
    }

    const QString state_;
    const QString farewell_;
    QTcpServer server_;
};

Task<QString> redeem(BrowserSignIn provider, QString code, QString verifier, QString redirect)
{
    Request request{.method = "POST", .url = provider.tokenURL, .timeLimit = 15s};
    request.headers.set("Content-Type", "application/x-www-form-urlencoded");
    request.body = formOf({{"grant_type", "authorization_code"},
                           {"code", code},
                           {"code_verifier", verifier},
                           {"redirect_uri", redirect},
                           {"client_id", provider.clientId},
                           {"client_secret", provider.clientSecret}});
    Session session;
    const auto response = co_await session.send(request);
    const auto token = QJsonDocument::fromJson(response.body)["id_token"].toString();
    if (response.status != 200 || token.isEmpty())
        throw BrowserSignInError("the provider did not return an ID token");
    co_return token;
}

} // namespace

QJsonObject claimsOf(const QString &idToken)
{
    return QJsonDocument::fromJson(QByteArray::fromBase64(idToken.section('.', 1, 1).toLatin1(), urlSafe)).object();
}

Task<QString> idTokenFromBrowser(BrowserSignIn provider)
{
    const auto state = randomText(), nonce = randomText(), verifier = randomText();
    const Loopback loopback(state, provider.farewell);
    const auto challenge = QCryptographicHash::hash(verifier.toLatin1(), QCryptographicHash::Sha256).toBase64(urlSafe);
    const auto question = formOf({{"response_type", "code"},
                                  {"client_id", provider.clientId},
                                  {"redirect_uri", loopback.url()},
                                  {"scope", "openid email profile"},
                                  {"prompt", "select_account"},
                                  {"state", state},
                                  {"nonce", nonce},
                                  {"code_challenge", challenge},
                                  {"code_challenge_method", "S256"}});
    if (!Desktop::shared().open(provider.authorizationURL + '?' + question))
        throw BrowserSignInError("the browser did not open");

    const auto answer = co_await loopback.answer;
    if (answer.queryItemValue("error") == "access_denied")
        throw TaskCancelled();
    const auto code = answer.queryItemValue("code", QUrl::FullyDecoded);
    if (code.isEmpty())
        throw BrowserSignInError("the provider refused the sign-in");

    const auto token = co_await redeem(provider, code, verifier, loopback.url());
    const auto claims = claimsOf(token);
    if (claims["nonce"] != nonce || !claims["aud"].toVariant().toStringList().contains(provider.clientId))
        throw BrowserSignInError("the ID token is not the one that was asked for");
    co_return token;
}
