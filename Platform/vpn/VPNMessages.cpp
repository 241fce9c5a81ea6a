#include "Platform/vpn/VPNMessages.h"

#include "Platform/json/JsonFields.h"
#include "Platform/process/Program.h"

JSON_FIELDS(StoredProfile, id, settings)
JSON_FIELDS(PermissionRequest, program, language, profile)
JSON_FIELDS(VPNRequest, operation, profile, changes, options, reason, message, provider, permission)
JSON_FIELDS(VPNAnswer, error, profiles, reply, traffic)
JSON_FIELDS(TunnelState, profile, status, lastError, deviceName, networkSettings)

QString VPNBus::name()
{
    return qEnvironmentVariable("VPN_SERVICE_NAME", Program::builtIn()["brand"][u"Identifier"].toString() + ".Service");
}

const QStringList &textsOf(VPNRequest::Operation)
{
    static const QStringList texts{"loadAll", "save",        "reload",  "remove",  "start",
                                   "stop",    "sendMessage", "traffic", "activate"};
    return texts;
}
