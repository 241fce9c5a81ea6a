#include "TAVICore/brand/ServiceAccount.h"

#include "Platform/process/Program.h"

QString ServiceAccount::credential()
{
    return Program::shared().settings["ServiceAccount"].toString();
}

QStringList ServiceAccount::markers()
{
    auto markers = Program::shared().settings["ServiceAccountMarkers"].toVariant().toStringList();
    markers.removeAll(QString());
    return markers;
}

bool isServiceAccountConfig(const QString &config)
{
    return std::ranges::any_of(ServiceAccount::markers(), [&](const auto &marker) { return config.contains(marker); });
}
