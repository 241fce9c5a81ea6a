#include "TAVICore/connection/VPNConfigResponse.h"

#include "Platform/json/Json.h"

JSON_FIELDS(VPNConfigResponse, success, subscriptionUrl, peer, protocols, locationChanged, assignedGroup, reconnect,
            policy, assignment, entries)
JSON_FIELDS(VPNPeerInfo, id, isActive)
JSON_FIELDS(VPNProtocolsInfo, trusttunnel)
JSON_FIELDS(VPNDirectConfigResponse, type, config, serverInfo)
JSON_FIELDS(VPNServerDetails, location, country, city, ip, load)

void VPNClientPolicy::fields(JsonFields &json)
{
    json.lenient(NAMED(assignmentPollSec, configRefetchSec, locationsStaleSec, pendingAssignmentMaxAgeSec,
                       assignmentFirstPollDelaySec, cheapEndpointMissingLatchSec, replacementWaitSec,
                       healthMoveForgetSec, replacementChainForgetSec));
    json.lenient(NAMED(reconnectMaxAttempts, healthMovesPerSession, personalConfigHopAttempts,
                       pendingAssignmentMaxFailures, replacementAsksPerChain, livenessRebuildsMax,
                       cheapEndpointMissingStreak, reconnectsPerHourMax, quickRetriesMax));
}
