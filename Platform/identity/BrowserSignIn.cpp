#include "Platform/identity/BrowserSignIn.h"

#include "Platform/desktop/Desktop.h"
#include "Platform/desktop/LoopbackPage.h"
#include "Platform/http/Session.h"
#include "Platform/tasks/Promise.h"

#include <QRandomGenerator>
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
    const Promise<QUrlQuery> returned;
    LoopbackPage page;
    page.onReturn = [&, returned](const QUrlQuery &answer) -> std::optional<QString> {
        if (answer.queryItemValue("state") != state)
            return std::nullopt;
        returned.finish(answer);
        return provider.farewell;
    };
    const auto challenge = QCryptographicHash::hash(verifier.toLatin1(), QCryptographicHash::Sha256).toBase64(urlSafe);
    const auto question = formOf({{"response_type", "code"},
                                  {"client_id", provider.clientId},
                                  {"redirect_uri", page.url()},
                                  {"scope", "openid email profile"},
                                  {"prompt", "select_account"},
                                  {"state", state},
                                  {"nonce", nonce},
                                  {"code_challenge", challenge},
                                  {"code_challenge_method", "S256"}});
    if (!Desktop::shared().open(page.leadingTo(provider.authorizationURL + '?' + question)))
        throw BrowserSignInError("the browser did not open");

    const auto answer = co_await returned;
    if (answer.queryItemValue("error") == "access_denied")
        throw TaskCancelled();
    const auto code = answer.queryItemValue("code", QUrl::FullyDecoded);
    if (code.isEmpty())
        throw BrowserSignInError("the provider refused the sign-in");

    const auto token = co_await redeem(provider, code, verifier, page.url());
    const auto claims = claimsOf(token);
    if (claims["nonce"] != nonce || !claims["aud"].toVariant().toStringList().contains(provider.clientId))
        throw BrowserSignInError("the ID token is not the one that was asked for");
    co_return token;
}
