#pragma once

#include "DevService/DevService.h"
#include "Platform/process/Program.h"
#include "Platform/vpn/VPNProfile.h"

/// A profile for the real extension, with a link to the service's first entry.
inline VPNProfile liveProfile(DevService &service)
{
    auto entry = service.catalogue.entryFor("");
    const auto name = std::exchange(entry.name, "127.0.0.1");
    VPNProfile profile;
    profile.name = "Live";
    profile.provider = Program::shared().extensions.value("ZuriruExt").toString();
    // Not every machine's resolver knows the names below "localhost".
    profile.configuration["config"] =
        service.configLink(service.accounts.ofDevice("pc"), entry).replace("?", "?sni=" + name + "&");
    return profile;
}
