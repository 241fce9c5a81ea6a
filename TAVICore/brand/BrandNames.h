#pragma once

#include "Platform/process/Program.h"
#include "TAVICore/brand/BrandConfig.h"

/// One build serves two brands; the second has a name and a look of its own.
inline bool isSecondBrand()
{
    return BrandConfig::current().code == "proxy";
}

/// A brand's file may name it. That stands in the texts too: a window's title is the text "app_name".
inline QString brandNameOr(const char *ours)
{
    const auto &name = Program::shared().name;
    return !name.isEmpty() ? name : isSecondBrand() ? "Halvo Link" : ours;
}

/// The service's name, as the brand writes it.
inline QString brandTitle()
{
    return brandNameOr("TAVI VPN");
}

/// The program's name, as the brand writes it.
inline QString brandDisplayName()
{
    return brandNameOr("TAVIONE VPN");
}
