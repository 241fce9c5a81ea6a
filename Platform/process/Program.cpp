#include "Platform/process/Program.h"

#include "Platform/world/World.h"

#include <QJsonDocument>

namespace {

QByteArray contentOf(const QString &path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

QJsonObject objectIn(const QString &path)
{
    return QJsonDocument::fromJson(contentOf(path)).object();
}

QString threeNumbers(const QString &version)
{
    const auto number = QVersionNumber::fromString(version);
    return QStringLiteral("%1.%2.%3").arg(number.majorVersion()).arg(number.minorVersion()).arg(number.microVersion());
}

QString nameOfMachine()
{
    for (const auto &path : {"/sys/class/dmi/id/product_name", "/proc/device-tree/model"}) {
        const auto name = contentOf(QString::fromLatin1(path)).replace('\0', "").trimmed();
        if (!name.isEmpty())
            return QString::fromUtf8(name);
    }
    return QSysInfo::currentCpuArchitecture();
}

} // namespace

Program::Program()
    : machineModel(nameOfMachine()),
      osVersion(threeNumbers(QSysInfo::productVersion())),
      reportedOSVersion(QSysInfo::productVersion()),
      computerName(QSysInfo::machineHostName()),
      preferredLanguages(QLocale::system().uiLanguages())
{
    const auto facts = objectIn(QStringLiteral(":/program.json"));
    version = facts[QStringLiteral("version")].toString();
    build = facts[QStringLiteral("build")].toString();

    const auto brand = facts[QStringLiteral("brand")].toObject();
    const auto identifiers = brand[QStringLiteral("Identifiers")].toObject();
    identifier =
        identifiers[QCoreApplication::applicationName()].toString(identifiers[QStringLiteral("TAVIONE")].toString());

    settings = brand[QStringLiteral("Settings")].toObject();
    const auto deployed = objectIn(qEnvironmentVariable(
        "BRAND_SETTINGS", QStringLiteral("/etc/%1/settings.json").arg(facts[QStringLiteral("name")].toString())));
    for (auto setting = deployed.begin(); setting != deployed.end(); ++setting)
        settings.insert(setting.key(), setting.value());
}

Program &Program::shared()
{
    return World::shared<Program>();
}
