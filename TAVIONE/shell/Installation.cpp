#include "TAVIONE/shell/Installation.h"

#include "Platform/files/Files.h"
#include "TAVICore/brand/BrandConfig.h"

void tidyAppGroup()
{
    const auto folder = Files::shared().container(BrandConfig::current().appGroup);
    if (!folder)
        return;
    for (const auto *name : {"connection_info.dat", "connect_debug.txt"})
        Files::remove(*folder + "/" + name);
    constexpr auto ownerOnly = QFile::ReadOwner | QFile::WriteOwner;
    QFile::setPermissions(*folder, ownerOnly | QFile::ExeOwner);
    for (const auto &file : QDir(*folder).entryInfoList(QDir::Files | QDir::Hidden | QDir::NoSymLinks))
        QFile::setPermissions(file.filePath(), ownerOnly);
}

bool isDirectDistribution()
{
    return !qEnvironmentVariableIsSet("FLATPAK_ID") && !qEnvironmentVariableIsSet("SNAP");
}
