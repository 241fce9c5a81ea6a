#include "Platform/files/Files.h"

#include "Platform/process/Program.h"
#include "Platform/world/World.h"

#include <QStorageInfo>

namespace {

constexpr auto ownerOnly = QFile::ReadOwner | QFile::WriteOwner;

} // namespace

Files &Files::shared()
{
    return World::shared<Files>();
}

Files::Files()
    : containers_(QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation)),
      library_(containers_ + "/" + Program::shared().identifier),
      cache_(QStandardPaths::writableLocation(QStandardPaths::GenericCacheLocation) + "/"
             + Program::shared().identifier)
{
}

Files::Files(const QString &root) : containers_(root + "/groups"), library_(root + "/library"), cache_(root + "/cache")
{
}

std::optional<QString> Files::container(const QString &group) const
{
    const QString path = containers_ + "/" + group;
    if (group.isEmpty() || !makeFolder(path))
        return {};
    return path;
}

bool Files::makeFolder(const QString &path)
{
    const QFileInfo folder(path);
    return folder.isDir() || (QDir().mkpath(folder.path()) && QDir().mkdir(path, ownerOnly | QFile::ExeOwner))
        || QFileInfo(path).isDir();
}

std::optional<QByteArray> Files::read(const QString &path)
{
    QFile file(path);
    if (!file.open(QFile::ReadOnly))
        return {};
    return file.readAll();
}

bool Files::replace(const QString &path, const QByteArray &content)
{
    makeFolder(QFileInfo(path).path());
    // The file has no name until all of it is on the disk, so that a killed writer leaves nothing behind.
    QSaveFile file(path);
    // commit() overlooks a failure of its own flush, and would put an empty file in place.
    const bool isWritten = file.open(QFile::WriteOnly) && file.setPermissions(ownerOnly)
        && file.write(content) == content.size() && file.flush() && file.commit();
    // A full disk fails nobody who has nothing new to write.
    return isWritten || read(path) == content;
}

bool Files::append(const QString &path, const QByteArray &content)
{
    makeFolder(QFileInfo(path).path());
    QFile file(path);
    return file.open(QFile::Append, ownerOnly) && file.write(content) == content.size() && file.flush();
}

QStringList Files::list(const QString &folder)
{
    return QDir(folder).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot, QDir::Name);
}

bool Files::move(const QString &from, const QString &to)
{
    makeFolder(QFileInfo(to).path());
    return std::rename(qUtf8Printable(from), qUtf8Printable(to)) == 0;
}

bool Files::remove(const QString &path)
{
    const QFileInfo file(path);
    if (file.isDir() && !file.isSymLink())
        return QDir(path).removeRecursively();
    return !file.exists() || QFile::remove(path);
}

bool Files::isOnNetwork(const QString &folder)
{
    // For a home that is mounted when somebody needs it, Qt 6.4 tells the type of what waits for that.
    static const QRegularExpression types(
        R"(\A(nfs4?|cifs|smb3|afs|ceph|9p|lustre|gpfs|beegfs|virtiofs|autofs|fuse(\..+)?)\z)");
    return types.match(QString::fromUtf8(QStorageInfo(folder).fileSystemType())).hasMatch();
}

std::optional<double> Files::modified(const QString &path)
{
    const QFileInfo file(path);
    if (!file.exists())
        return {};
    return double(file.lastModified().toMSecsSinceEpoch()) / 1000;
}
