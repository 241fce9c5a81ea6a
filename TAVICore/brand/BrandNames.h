#pragma once

#include "TAVICore/brand/BrandConfig.h"

/// One build serves two brands; the second has a name and a look of its own.
inline bool isSecondBrand()
{
    return BrandConfig::current().code == "proxy";
}

/// The service's name, as the brand writes it.
inline QString brandTitle()
{
    return isSecondBrand() ? "Halvo Link" : "TAVI VPN";
}

/// The program's.
inline QString brandDisplayName()
{
    return isSecondBrand() ? "Halvo Link" : "TAVIONE VPN";
}
