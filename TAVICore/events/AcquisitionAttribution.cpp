/*
 * Sends the attribution token together with the device's id until one attempt succeeds, and
 * remembers that in Defaults. run() can be called again at will: without a token, or after a
 * success, it ends without sending.
 */
#include "TAVICore/events/AcquisitionAttribution.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/process/Program.h"
#include "Platform/world/World.h"
#include "TAVICore/events/ReportsAPI.h"
#include "TAVICore/log/AppLogger.h"

static constexpr auto sentKey = "asa_attribution_sent";

AcquisitionAttribution::AcquisitionAttribution()
    : send([](QString token, QString deviceId) -> Task<> { co_await api::sendAcquisitionServerSide(token, deviceId); })
{
}

AcquisitionAttribution &AcquisitionAttribution::shared()
{
    return World::shared<AcquisitionAttribution>();
}

std::optional<QString> AcquisitionAttribution::rawTokenForRegistration()
{
    QString token = Defaults::standard().get("asa_attribution_cached_token", QString());
    // A cached token goes before the one in the program's settings; an empty text counts as none
    // in both.
    if (token.isEmpty())
        token = Program::shared().settings["AttributionToken"].toString();
    return token.isEmpty() ? std::nullopt : std::optional(token);
}

Task<> AcquisitionAttribution::run(QString deviceId)
{
    const auto token = rawTokenForRegistration();
    if (!token || Defaults::standard().get(sentKey, false))
        co_return;
    try {
        co_await send(*token, deviceId);
        // Set only after send came back without an exception, so that a failed attempt is repeated
        // by the next run().
        Defaults::standard().set(sentKey, true);
    } catch (const std::exception &error) {
        AppLogger::app.info("Attribution not sent: %s", error.what());
    }
}
