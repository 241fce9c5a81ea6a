#include "TAVICore/tunnel/AppGroupHygiene.h"

#include "Platform/files/Files.h"
#include "TAVICore/brand/BrandConfig.h"

#include <sys/stat.h>

static void setMode(const QString &path, mode_t mode)
{
    const QByteArray name = QFile::encodeName(path);
    struct stat now{};
    if (stat(name.constData(), &now) != 0 || (now.st_mode & ALLPERMS) != mode)
        chmod(name.constData(), mode);
}

void AppGroupHygiene::sweep()
{
    const auto folder = Files::shared().container(BrandConfig::current().appGroup);
    if (!folder)
        return;
    for (const auto *name : {"connection_info.dat", "connect_debug.txt"})
        Files::remove(*folder + "/" + name);
    setMode(*folder, 0700);
    for (const auto &file : QDir(*folder).entryInfoList(QDir::Files | QDir::Hidden | QDir::NoSymLinks))
        setMode(file.filePath(), 0600);
}
