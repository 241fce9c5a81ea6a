#include "Platform/process/DeployedSettings.h"

#include "Platform/log/Logger.h"
#include "Platform/process/Program.h"

#include <QJsonDocument>
#include <QJsonObject>

#include <unistd.h>

static constexpr auto variable = "BRAND_SETTINGS";

static std::optional<QJsonObject> ignored(const QString &why)
{
    Logger("Settings").error("%s is ignored: %s", DeployedSettings::path(), why);
    return {};
}

QString DeployedSettings::path()
{
    return qEnvironmentVariable(variable, QString("/etc/%1/settings.json").arg(Program::builtIn()["name"].toString()));
}

std::optional<QJsonObject> DeployedSettings::read()
{
    QFile file(path());
    // To QFile::exists() a file in a folder that is closed to us is missing too.
    if (!qEnvironmentVariableIsSet(variable) && access(qUtf8Printable(file.fileName()), F_OK) != 0 && errno == ENOENT)
        return {};
    if (!file.open(QFile::ReadOnly))
        return ignored(file.errorString());
    QJsonParseError error;
    const auto document = QJsonDocument::fromJson(file.readAll(), &error);
    if (error.error)
        return ignored(QString("%1 at byte %2").arg(error.errorString(), QString::number(error.offset)));
    return document.isObject() ? std::optional(document.object()) : ignored("it holds no JSON object");
}
