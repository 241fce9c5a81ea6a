/*
 * Plays both partners of a sign-in through the browser: a local TLS server answers as the
 * provider's token address, and a Session calls the redirect address as the browser would. begin()
 * starts the sign-in and takes the visited address from the test's desktop; asked() then reads
 * state, nonce and challenge out of it. The tests check which calls are accepted, which tokens are
 * refused, and how a sign-in ends early.
 */
#include "Platform/identity/BrowserSignIn.h"
#include "Platform/http/Session.h"
#include "Platform/testing/TestServer.h"
#include "Platform/testing/TestWorld.h"
#include "Platform/trust/TrustRoots.h"

#include <gtest/gtest.h>

#include <QUrlQuery>

namespace {

class BrowserSignInTest : public testing::Test {
protected:
    BrowserSignInTest()
    {
        // The world begins without any roots, so the provider's certificate counts only once its
        // authority is added.
        TrustRoots::shared().add(authority.certificate());
        provider.answer = [this](const Request &) {
            // The claims are put together when the request arrives, so a test can still change
            // nonce or audience after begin().
            const auto claims = QJsonDocument(QJsonObject{{"aud", audience}, {"nonce", nonce}}).toJson();
            return TestAnswer{.body =
                                  R"({"id_token":"e30.)" + claims.toBase64(QByteArray::Base64UrlEncoding) + ".x\"}"};
        };
    }

    Task<QString> begin()
    {
        const auto signIn = start(idTokenFromBrowser({"https://provider.example/auth", provider.url("/token"), "us"}));
        // Runs the sign-in up to its visit to the browser; before that there is no address to
        // take, and no nonce to copy into the token.
        settle();
        question = QUrlQuery(QUrl(world.desktop.takeVisited().value(0)));
        nonce = asked("nonce");
        return signIn;
    }
    QString asked(const QString &name) const { return question.queryItemValue(name, QUrl::FullyDecoded); }
    int knock(const QString &query) { return await(browser.send({.url = asked("redirect_uri") + '?' + query})).status; }

    TestWorld world;
    const TestAuthority authority{"Provider"};
    TestServer provider{authority.issue({"localhost"})};
    Session browser;
    QString audience = "us", nonce;
    QUrlQuery question;
};

} // namespace

TEST_F(BrowserSignInTest, RedeemsOnlyTheCodeThatComesWithItsState)
{
    const auto signIn = begin();
    EXPECT_EQ(knock("code=forged"), 404);
    EXPECT_EQ(knock("code=forged&state=guessed"), 404);
    // The code is escaped: %2F is a slash and %2B a plus. The provider must get 4/a+b, with the
    // plus not turned into a space.
    EXPECT_EQ(knock("code=4%2Fa%2Bb&state=" + asked("state")), 200);
    EXPECT_EQ(claimsOf(await(signIn))["nonce"], nonce);

    ASSERT_EQ(provider.requests.size(), 1);
    const QUrlQuery form(*provider.requests.first().body);
    EXPECT_EQ(form.queryItemValue("code", QUrl::FullyDecoded), "4/a+b");
    // The address carries only the SHA-256 of the verifier; the verifier itself first appears in
    // the token request, and must hash to that challenge.
    const auto proof =
        QCryptographicHash::hash(form.queryItemValue("code_verifier").toUtf8(), QCryptographicHash::Sha256);
    EXPECT_EQ(proof, QByteArray::fromBase64(asked("code_challenge").toUtf8(), QByteArray::Base64UrlEncoding));
}

TEST_F(BrowserSignInTest, RefusesATokenOfAnotherSignInOrProgram)
{
    // The first round spoils the nonce, the second the audience. begin() sets the nonce anew, so
    // in the second round the audience alone is wrong.
    for (auto *claim : {&nonce, &audience}) {
        const auto signIn = begin();
        *claim = "theirs";
        knock("code=c&state=" + asked("state"));
        EXPECT_THROW(await(signIn), BrowserSignInError);
    }
}

TEST_F(BrowserSignInTest, DecliningAndCancellingCloseThePort)
{
    const auto declined = begin();
    knock("error=access_denied&state=" + asked("state"));
    EXPECT_THROW(await(declined), TaskCancelled);

    const auto cancelled = begin();
    cancelled.cancel();
    EXPECT_THROW(await(cancelled), TaskCancelled);
    // Nothing listens any more, so the call throws instead of getting a status such as 404.
    EXPECT_THROW(knock("code=c&state=" + asked("state")), URLError);
}
