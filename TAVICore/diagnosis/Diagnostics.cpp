/*
 * Maps the types of a connection diagnosis to JSON, most by a plain list of members. Two need a
 * function of their own: the targets for a key that C++ reserves, and the report because two lists
 * go out as one.
 */
#include "TAVICore/diagnosis/Diagnostics.h"

#include "Platform/json/Json.h"

JSON_FIELDS(DiagnosticTarget, targetId, host, port, sni, location)
JSON_FIELDS(DiagnosticDataProbe, host, port, sni, path, bytes)
JSON_FIELDS(DiagnosticsPayload::Net, type, radio, expensive, constrained, ipv6, proxyConfigured, appBuild, language,
            publicIP, geoCountry, geoCity, localIPs, screen, v2Targets)
JSON_FIELDS(DiagnosticsPayload::Zuriru, state, lastError, node, onServiceChannel, nodeSource)
JSON_FIELDS(DiagnosticsPayload::Probe, name, ok, ms, error, skipped)
JSON_FIELDS(DiagnosticsPayload::ProbeV2, id, group, targetId, ok, ms, skipped, bytes, error)
JSON_FIELDS(DiagnosticsResponse, success, code)
JSON_FIELDS(VpnFailureReport, type, reason, errorCode, protocol, serverRegion, osVersion, appVersion, subscriptionId)

void DiagnosticTargets::fields(JsonFields &json)
{
    json(NAMED(ttlSec, locations, dataProbe));
    // "public" is a keyword, so no member can bear the key's name.
    json("public", publicTargets);
}

void DiagnosticsPayload::fields(JsonFields &json)
{
    json(NAMED(deviceId, appVersion, osVersion, model, platform, net, zuriru, startedAt, finishedAt, userReason,
               userComment));
    // The service takes both kinds of probes in one list.
    auto all = writeJson(probes, {}).toArray();
    // The entries of probesV2 follow those of probes: 5 and 3 give one list of 8.
    for (const auto &probe : writeJson(probesV2, {}).toArray())
        all << probe;
    json("probes", all);
}
