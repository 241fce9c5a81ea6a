#include "Platform/process/Program.h"

#include "Platform/files/Files.h"
#include "Platform/json/Json.h"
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

    const auto facts = tryDecode<QJsonObject>(Files::read(":/program.json").value_or("")).value_or(QJsonObject());
    version = facts["version"].toString();
    build = facts["build"].toString();

    const auto brand = facts["brand"].toObject();
    brandIdentifier = brand["Identifier"].toString();
    extensions = brand["Extensions"].toObject();
    const auto extension = extensions.value(QCoreApplication::applicationName());
    isExtension = extension.isString();
    identifier = extension.toString(brandIdentifier);

    settings = brand["Settings"].toObject();
    const auto deployed = DeployedSettings::read();
    for (auto setting = deployed.begin(); setting != deployed.end(); ++setting)
        settings.insert(setting.key(), setting.value());
}

Program &Program::shared()
{
    return World::shared<Program>();
}
