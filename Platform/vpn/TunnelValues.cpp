/*
 * Gives tunnel values their JSON fields and status texts.
 */
#include "Platform/vpn/TunnelValues.h"

#include "Platform/json/JsonFields.h"

JSON_FIELDS(TunnelTraffic, receivedBytes, sentBytes)

const QStringList &textsOf(TunnelStatus)
{
    // Indexed by the enum's value: reasserting is 4, the fifth text.
    static const QStringList texts{"invalid",   "disconnected", "connecting",
                                   "connected", "reasserting",  "disconnecting"};
    return texts;
}
