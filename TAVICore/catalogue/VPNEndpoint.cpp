#include "TAVICore/catalogue/VPNEndpoint.h"

#include "Platform/json/Json.h"

void VPNEndpoint::fields(JsonFields &json)
{
    json(NAMED(domain, port));
    json.defaulted(NAMED(protocol));
}

void VPNEndpointsResponse::fields(JsonFields &json)
{
    json(NAMED(endpoints));
    json("parallel_probe_count, updated_at", parallelProbeCount, updatedAt);
}
