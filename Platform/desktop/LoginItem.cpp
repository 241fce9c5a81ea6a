#include "Platform/desktop/LoginItem.h"

#include "Platform/files/Files.h"
#include "Platform/process/Program.h"
#include "Platform/world/World.h"

/// A program's path as an entry's "Exec" takes it: quoted, and then escaped like every value.
static QString command(QString path)
{
    static const QRegularExpression special(R"((["`$\\]))");
    return '"' + path.replace(special, R"(\\1)").replace('\\', R"(\\)").replace('\n', R"(\n)").replace('%', "%%") + '"';
}

LoginItem &LoginItem::shared()
{
    return World::shared<LoginItem>();
}

/// Beside the VPN service of a trial, which a login would not find, the entry lies where no desktop looks.
static QString folder()
{
    const bool isTrial = qEnvironmentVariableIsSet("VPN_SERVICE_NAME");
    return (isTrial ? Files::shared().library()
                    : QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation))
        + "/autostart";
}

LoginItem::LoginItem() : LoginItem(folder()) {}

QString LoginItem::path() const
{
    return folder_ + '/' + Program::shared().identifier + ".desktop";
}

bool LoginItem::isEnabled() const
{
    static const QRegularExpression switchedOff(R"(^(Hidden *= *true|X-GNOME-Autostart-enabled *= *false))",
                                                QRegularExpression::MultilineOption);
    const auto entry = Files::read(path());
    return entry && !QString::fromUtf8(*entry).contains(switchedOff);
}

/// Whether the entry starts this program, in whatever way the person has it do that.
static bool startsUs(const QString &entry)
{
    const auto program = command(QCoreApplication::applicationFilePath()).chopped(1).sliced(1);
    const QRegularExpression start(R"(^Exec *=(.*[\s"'])?)" + QRegularExpression::escape(program) + R"(([\s"']|$))",
                                   QRegularExpression::MultilineOption);
    return entry.contains(start);
}

bool LoginItem::setEnabled(bool enabled, const QString &name)
{
    if (!enabled)
        return Files::remove(path());
    // It may hold what the person has added, such as a delay.
    if (isEnabled() && startsUs(QString::fromUtf8(Files::read(path()).value_or(QByteArray()))))
        return true;
    const auto entry =
        QString("[Desktop Entry]\nType=Application\nName=%1\nExec=%2\nIcon=%3\n")
            .arg(name, command(QCoreApplication::applicationFilePath()), Program::shared().brandIdentifier);
    return Files::makeFolder(folder_) && Files::replace(path(), entry.toUtf8());
}
