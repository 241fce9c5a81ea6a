/*
 * Finds the brand's shared settings and shared folder by the group name in BrandConfig, which is
 * looked up again on each call.
 */
#include "TAVICore/brand/AppGroup.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/files/Files.h"
#include "TAVICore/brand/BrandConfig.h"

Defaults &AppGroup::defaults()
{
    return Defaults::suite(BrandConfig::current().appGroup);
}

std::optional<QString> AppGroup::file(const QString &name)
{
    const auto folder = Files::shared().container(BrandConfig::current().appGroup);
    return folder ? std::optional(*folder + "/" + name) : std::nullopt;
}
