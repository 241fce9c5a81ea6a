/*
 * Asks the brand's callback for a login token, with up to three tries and pauses of 2 and 4
 * seconds between them.
 */
#include "TAVICore/credentials/PartnerSession.h"

#include "Platform/tasks/Timing.h"
#include "Platform/world/World.h"

PartnerSession &PartnerSession::shared()
{
    return World::shared<PartnerSession>();
}

Task<QString> PartnerSession::renewLoginToken()
{
    if (!requestLoginToken)
        throw std::runtime_error("the brand doesn't say how its partner is asked");
    for (int tries = 1;; ++tries) {
        try {
            co_return co_await requestLoginToken();
        } catch (const PartnerSessionError &error) {
            // A status such as 401 is thrown on at once, and so is the third passing failure.
            if (!error.isPassing() || tries == 3)
                throw;
        }
        if (!co_await sleep(Seconds(2 * tries)))
            throw TaskCancelled();
    }
}
