#include "Platform/process/Program.h"

#include "Platform/files/Files.h"
#include "Platform/json/Json.h"
#include "Platform/log/Logger.h"
#include "Platform/process/DeployedSettings.h"
#include "Platform/world/World.h"

namespace {

QString threeNumbers(const QString &version)
{
    const auto number = QVersionNumber::fromString(version);
    return QString("%1.%2.%3").arg(number.majorVersion()).arg(number.minorVersion()).arg(number.microVersion());
}

QString nameOfMachine()
{
    for (const auto &path : {"/sys/class/dmi/id/product_name", "/proc/device-tree/model"}) {
        const auto name = Files::read(path).value_or(QByteArray()).replace('\0', "").trimmed();
        if (!name.isEmpty())
            return QString::fromUtf8(name);
    }
    return QSysInfo::currentCpuArchitecture();
}

} // namespace

static const Seconds loadedAt = std::chrono::steady_clock::now().time_since_epoch();

Program::Program()
    : startedAt(loadedAt),
      machineModel(nameOfMachine()),
      osVersion(threeNumbers(QSysInfo::productVersion())),
      reportedOSVersion(QSysInfo::productVersion()),
      computerName(QSysInfo::machineHostName()),
      preferredLanguages(QLocale::system().uiLanguages())
{
    // What a system without a language reports is none that anybody speaks.
    if (preferredLanguages.value(0, "C") == "C")
        preferredLanguages = {"en"};

    const auto facts = builtIn();
    version = facts["version"].toString();
    build = facts["build"].toString();

    const auto brand = facts["brand"].toObject();
    name = brand["Name"].toString();
    brandIdentifier = brand["Identifier"].toString();
    extensions = brand["Extensions"].toObject();
    isExtension = extensions.contains(QCoreApplication::applicationName());
    identifier = ownIdentifier();

    settings = brand["Settings"].toObject();
    if (const auto deployed = DeployedSettings::read()) {
        deployedSettings = DeployedSettings::path() + ": " + deployed->keys().join(", ");
        for (auto setting = deployed->begin(); setting != deployed->end(); ++setting)
            settings.insert(setting.key(), setting.value());
    }
}

Program &Program::shared()
{
    return World::shared<Program>();
}

void Program::beginLog(const QString &name)
{
    Logger::setSubsystem(name);
    const auto &deployed = shared().deployedSettings;
    const Logger log("Settings");
    if (deployed.isEmpty())
        log.info("Only the brand's own settings count, without %s", DeployedSettings::path());
    else
        log.info("Laid over the brand's own settings, from %s", deployed);
}

QString Program::ownIdentifier()
{
    const auto brand = builtIn()["brand"].toObject();
    return brand["Extensions"][QCoreApplication::applicationName()].toString(brand["Identifier"].toString());
}

QJsonObject Program::builtIn()
{
    return tryDecode<QJsonObject>(Files::read(":/program.json").value_or("")).value_or(QJsonObject());
}
