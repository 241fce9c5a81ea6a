#include "ZuriruExt/start/ConfigSources.h"

#include "Platform/vpn/VPNProfile.h"
#include "TAVICore/brand/ServiceAccount.h"
#include "TAVICore/tunnel/ConfigLink.h"
#include "TAVICore/tunnel/ProfileDocument.h"
#include "TAVICore/tunnel/StartMarks.h"
#include "TAVICore/tunnel/TunnelConfigFile.h"
#include "ZuriruExt/provider/TunnelLog.h"

static ConfigSources::Found foundIn(const QMap<QString, QString> &values)
{
    return {ProfileDocument::readFrom(values).value_or(QString()), values.value("protocol", "trusttunnel")};
}

ConfigSources::Found ConfigSources::find(const VPNSettings &profile, const TunnelOptions &options, bool isAppStart)
{
    if (const auto file = TunnelConfigFile::read()) {
        tunnelLog("Config loaded from App Group file");
        StartMarks::noteConfigSource(file->config && isConfigLink(*file->config) ? "app_group_uri" : "app_group_any");
        if (file->config)
            return {*file->config, file->protocol};
    }
    if (profile.configuration.contains("config")
        && (isAppStart || !isServiceAccountConfig(profile.configuration["config"]))) {
        tunnelLog("Config loaded from providerConfiguration");
        StartMarks::noteConfigSource("provider_toml");
        return foundIn(profile.configuration);
    }
    if (!options)
        return {};
    tunnelLog("Config loaded from options");
    StartMarks::noteConfigSource("options");
    return foundIn(*options);
}

QString ConfigSources::configFileStatus()
{
    const auto path = TunnelConfigFile::path();
    if (!path)
        return "file=no_container";
    QFile file(*path);
    if (!file.exists())
        return "file=missing";
    if (!file.open(QFile::ReadOnly))
        return QString("file=unreadable:QFileDevice:%1").arg(int(file.error()));
    const auto read = TunnelConfigFile::read();
    if (!read)
        return QString("file=bad_json:%1").arg(file.size());
    return QString(read->config.value_or("").isEmpty() ? "file=no_config_key:%1" : "file=ok:%1").arg(file.size());
}
