/*
 * Checks how failures become error values and then words for the person. Status, code and wrapped
 * cause decide the kind of error, whether the service counts as unreachable, and which localized
 * text is shown. The tests build errors by hand or decode small replies, so no server is needed.
 */
#include "TAVICore/api/APIError.h"
#include "Platform/http/URLError.h"
#include "Platform/json/Json.h"
#include "Platform/tasks/TaskErrors.h"
#include "Platform/testing/TestWorld.h"
#include "Platform/texts/Texts.h"
#include "TAVICore/api/Replies.h"
#include "TAVICore/api/UserFacingError.h"

#include <gtest/gtest.h>

TEST(APIErrorTest, SpeaksToThePersonInTheLanguageOfTheMoment)
{
    TestWorld world;
    const auto withAttempts = [](std::optional<qint64> attempts) {
        APIError error(APIError::EmailCodeInvalid);
        error.attemptsLeft = attempts;
        return error;
    };
    // The 5xx range ends at 599, and 600 falls back to the general text. A device limit whose
    // first number is 0 gets the text without numbers. Attempts are mentioned from 1 upwards, with
    // a singular form, so none known and none left read alike.
    const std::pair<APIError, QString> cases[] = {
        {APIError::httpError(401), localized("auth_required")},
        {APIError::httpError(403), localized("connection_unavailable")},
        {APIError::httpError(402), localized("connection_failed")},
        {APIError::httpError(599), localized("server_unavailable")},
        {APIError::httpError(600), localized("connection_failed")},
        {APIError::serverError(500, ""), localized("server_unavailable")},
        {APIError::deviceLimitReached(0, 3), localized("device_limit_reached")},
        {APIError::deviceLimitReached(5, 2), localizedCount("error_device_limit_format", 2, 5)},
        {withAttempts({}), "That code isn’t right"},
        {withAttempts(0), "That code isn’t right"},
        {withAttempts(1), "That code isn’t right — 1 attempt left"},
        {withAttempts(4), "That code isn’t right — 4 attempts left"},
    };
    for (const auto &[error, text] : cases)
        EXPECT_EQ(error.errorDescription(), text) << error.what();
}

TEST(APIErrorTest, TellsASilentServiceFromAMissingNetwork)
{
    const auto caused = [](auto cause) { return APIError::networkError(std::make_exception_ptr(cause)); };
    EXPECT_TRUE(caused(URLError(URLError::TimedOut)).isServerUnreachable());
    // An unknown exception counts as a silent service. A missing network or a cancelled call
    // doesn't, as neither says anything about the service.
    EXPECT_TRUE(caused(std::runtime_error("odd")).isServerUnreachable());
    EXPECT_FALSE(caused(URLError(URLError::NotConnectedToInternet)).isServerUnreachable());
    EXPECT_FALSE(caused(URLError(URLError::Cancelled)).isServerUnreachable());

    // The kind of error decides, not its cause: the same timeout inside a decoding error doesn't
    // make the service unreachable, though the cause can still be read.
    const auto undecodable = APIError::decodingError(std::make_exception_ptr(URLError(URLError::TimedOut)));
    EXPECT_FALSE(undecodable.isServerUnreachable());
    EXPECT_EQ(undecodable.underlyingURLError()->code, URLError::TimedOut);
    EXPECT_FALSE(caused(std::runtime_error("odd")).underlyingURLError());
}

TEST(APIErrorTest, ErrorBodiesAreReadWholeOrNotAtAll)
{
    EXPECT_EQ(decode<ErrorResponse>("{}").errorMessage(), "");
    EXPECT_EQ(decode<ErrorResponse>(R"({"error": "a", "message": "b"})").errorMessage(), "a");
    // One field of the wrong type, a limit given as text, spoils the whole body, so the valid code
    // beside it is lost too. The same holds for a nested userId.
    EXPECT_FALSE(tryDecode<ErrorResponse>(R"({"code": "CODE_INVALID", "limit": "3"})"));
    EXPECT_FALSE(tryDecode<ErrorResponse>(R"({"preview": {"source": {"userId": "12"}}})"));
    // A side that is missing counts as -1: no source and target 34 give "-1", a dash and "34".
    EXPECT_EQ(decode<ErrorResponse>(R"({"preview": {"target": {"userId": 34}}})").preview->id(), "-1-34");
}

TEST(APIErrorTest, ThePersonNeverReadsTheServicesOwnWords)
{
    TestWorld world;
    const auto refusal = [](int status, const char *code = "") {
        return std::make_exception_ptr(APIError::serverError(status, "row 7 violates a constraint", code));
    };
    const auto timedOut = std::make_exception_ptr(TimedOut());
    // A known code goes before the status, so a 403 with ACCOUNT_FROZEN has a text of its own. An
    // unknown code falls back to the status: 503 is an unavailable server, while 400 gets the
    // general text. A timeout reads the same bare or wrapped.
    const std::pair<std::exception_ptr, const char *> cases[] = {
        {refusal(401), "auth_required"},
        {refusal(403), "connection_unavailable"},
        {refusal(403, "ACCOUNT_FROZEN"), "auth_account_not_allowed"},
        {refusal(409, "EMAIL_TAKEN"), "auth_conflict"},
        {refusal(429), "too_many_requests"},
        {refusal(503, "NEW_CODE"), "server_unavailable"},
        {refusal(400, "NEW_CODE"), "something_went_wrong"},
        {timedOut, "connection_failed"},
        {std::make_exception_ptr(APIError::networkError(timedOut)), "connection_failed"},
        {std::make_exception_ptr(APIError(APIError::InvalidResponse)), "something_went_wrong"},
        {std::make_exception_ptr(JsonError("days: missing")), "something_went_wrong"},
    };
    for (const auto &[error, key] : cases)
        EXPECT_EQ(UserFacingError::message(error), localized(key)) << qPrintable(describe(error));
}
