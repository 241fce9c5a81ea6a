// The pages behind the Google door. Whoever comes may go on as `login_hint`, or else as Robin.

#include "DevService/DevService.h"

#include <QUrlQuery>

// A PKCE challenge and the parts of a JWT are Base64 in this alphabet and without padding; with
// the standard one, a correct verifier could fail the comparison below.
static constexpr auto urlSafe = QByteArray::Base64UrlEncoding | QByteArray::OmitTrailingEquals;

void DevService::addIdentityProvider()
{
    // Keeps each authorize call under its code until the token is fetched. Both operations share
    // it through the pointer, as it must outlive this function.
    const auto granted = std::make_shared<QMap<QString, Call>>();

    operations_.on("GET /dev/google/authorize", [=](const Call &call) {
        if (!call.query("redirect_uri").startsWith("http://127.0.0.1:"))
            throw Refusal(400, "REDIRECT_MISMATCH", "The answer goes to this machine only");
        const auto code = QUuid::createUuid().toString(QUuid::Id128);
        granted->insert(code, call);
        QUrl back(call.query("redirect_uri"));
        back.setQuery(QUrlQuery{{"state", call.query("state")}, {"code", code}});
        const QString link = back.toString(QUrl::FullyEncoded).toHtmlEscaped();
        TestAnswer answer{.body = "<!doctype html><a href=\"" + link.toUtf8() + "\">Continue</a>"};
        answer.headers.set("Content-Type", "text/html");
        return answer;
    });
    operations_.on("POST /dev/google/token", [=](const Call &call) {
        // Takes the call out, so a code works once, even if the check then fails. An unknown code
        // gives an empty call, whose empty challenge can't equal the 43 characters of a SHA-256
        // hash.
        const auto asked = granted->take(call.text("code"));
        const auto proof = QCryptographicHash::hash(call.text("code_verifier").toLatin1(), QCryptographicHash::Sha256);
        if (asked.query("code_challenge") != proof.toBase64(urlSafe)
            || asked.query("redirect_uri") != call.text("redirect_uri"))
            throw Refusal(400, "INVALID_GRANT", "This code is somebody else's");
        const auto hint = asked.query("login_hint");
        const QJsonObject claims{{"aud", asked.query("client_id")},
                                 {"nonce", asked.query("nonce")},
                                 {"email", hint.isEmpty() ? "robin@google.example" : hint}};
        // Has the three parts of a JWT, with nothing after the last dot: the token carries no
        // signature.
        return QJsonObject{{"id_token", QString("e30." + printJson(claims).toBase64(urlSafe) + ".")}};
    });
}
