#include "Platform/defaults/Defaults.h"

#include "Platform/files/Files.h"
#include "Platform/process/Program.h"
#include "Platform/time/Clock.h"
#include "Platform/world/World.h"

#include <cmath>
#include <sqlite3.h>

/// For programs that write at the same time.
static constexpr auto patience = 5000ms;

Defaults &Defaults::standard()
{
    return suite(Program::shared().identifier);
}

Defaults &Defaults::suite(const QString &name)
{
    return World::shared<DefaultsSuites>().open(name);
}

Defaults &DefaultsSuites::open(const QString &name)
{
    const auto known = suites_.find(name);
    if (known != suites_.end())
        return known->second;
    QString file = ":memory:";
    if (place_ == OnDisk) {
        const auto folder = QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) + "/" + name;
        Files::makeFolder(folder);
        file = folder + "/defaults.sqlite";
    }
    return suites_.try_emplace(name, file).first->second;
}

Defaults::Defaults(const QString &file)
{
    if (!open(file)) {
        qWarning("Settings are not kept: %s: %s", qPrintable(file), sqlite3_errmsg(database_));
        sqlite3_close(database_);
        open(":memory:");
    }
    version_ = prepare("PRAGMA data_version");
    select_ = prepare("SELECT value FROM defaults WHERE key = ?1");
    insert_ = prepare("INSERT INTO defaults VALUES (?1, ?2) ON CONFLICT DO UPDATE SET value = ?2");
    delete_ = prepare("DELETE FROM defaults WHERE key = ?1");
    begin_ = prepare("BEGIN IMMEDIATE");
    commit_ = prepare("COMMIT");
    rollback_ = prepare("ROLLBACK");
}

Defaults::~Defaults()
{
    // Statements may go after the connection was closed: it lives on until the last one has gone.
    sqlite3_close_v2(database_);
}

bool Defaults::open(const QString &file)
{
    if (sqlite3_open(qUtf8Printable(file), &database_) != SQLITE_OK)
        return false;
    QFile::setPermissions(file, QFile::ReadOwner | QFile::WriteOwner);
    sqlite3_busy_timeout(database_, int(patience.count()));
    // With a write-ahead log readers never wait for writers, and a commit doesn't wait for the disk.
    const auto setUp = [this] {
        return sqlite3_exec(database_,
                            "PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL;"
                            "CREATE TABLE IF NOT EXISTS defaults (key TEXT PRIMARY KEY, value BLOB) WITHOUT ROWID",
                            nullptr, nullptr, nullptr);
    };
    // SQLite doesn't wait by itself for another program that is setting up the same file.
    int result = setUp();
    for (const QDeadlineTimer limit(patience); result == SQLITE_BUSY && !limit.hasExpired(); result = setUp())
        QThread::msleep(1);
    return result == SQLITE_OK;
}

void Defaults::set(const QString &key, const QVariant &value)
{
    if (!value.isValid())
        return remove(key);
    const QCborValue stored = QCborValue::fromVariant(value);
    const QByteArray bytes = stored.toCbor();
    sqlite3_bind_text16(insert_.get(), 1, key.utf16(), int(key.size() * 2), SQLITE_STATIC);
    sqlite3_bind_blob(insert_.get(), 2, bytes.constData(), int(bytes.size()), SQLITE_STATIC);
    if (run(insert_))
        known_.insert(key, stored.toVariant());
}

void Defaults::remove(const QString &key)
{
    sqlite3_bind_text16(delete_.get(), 1, key.utf16(), int(key.size() * 2), SQLITE_STATIC);
    if (run(delete_))
        known_.insert(key, {});
}

void Defaults::removeAll(const QStringList &keys)
{
    const Step step(*this);
    for (const auto &key : keys)
        remove(key);
}

QVariant Defaults::read(const QString &key) const
{
    if (depth_ == 0)
        dropOutdated();
    const auto known = known_.constFind(key);
    if (known != known_.cend())
        return *known;
    QVariant value;
    sqlite3_bind_text16(select_.get(), 1, key.utf16(), int(key.size() * 2), SQLITE_STATIC);
    const int result = sqlite3_step(select_.get());
    if (result == SQLITE_ROW) {
        const auto *bytes = static_cast<const char *>(sqlite3_column_blob(select_.get(), 0));
        value = QCborValue::fromCbor(bytes, sqlite3_column_bytes(select_.get(), 0)).toVariant();
    }
    sqlite3_reset(select_.get());
    if (result == SQLITE_ROW || result == SQLITE_DONE)
        known_.insert(key, value);
    else
        qWarning("Settings: can't read %s: %s", qPrintable(key), sqlite3_errmsg(database_));
    return value;
}

/// The version changes when another connection has written, not by our own writes.
void Defaults::dropOutdated() const
{
    sqlite3_step(version_.get());
    const qint64 version = sqlite3_column_int64(version_.get(), 0);
    sqlite3_reset(version_.get());
    if (std::exchange(knownVersion_, version) != version)
        known_.clear();
}

void Defaults::begin()
{
    if (depth_++ == 0) {
        run(begin_);
        dropOutdated();
    }
}

void Defaults::end(bool keep)
{
    if (--depth_ > 0)
        return;
    if (!keep || !run(commit_)) {
        run(rollback_);
        known_.clear();
    }
}

bool Defaults::fits(const QVariant &value, QMetaType type)
{
    const auto stored = value.typeId();
    const auto isWhole = [&] {
        const double number = value.toDouble();
        return stored == QMetaType::LongLong
            || (stored == QMetaType::Double && number == std::trunc(number) && std::abs(number) < 0x1p63);
    };
    switch (type.id()) {
    case QMetaType::Double:
        return stored == QMetaType::Double || stored == QMetaType::LongLong;
    case QMetaType::LongLong:
        return isWhole();
    case QMetaType::Int:
        return isWhole() && value.toLongLong() == int(value.toLongLong());
    case QMetaType::QStringList:
        return stored == QMetaType::QVariantList && std::ranges::all_of(value.toList(), [](const QVariant &entry) {
                   return entry.typeId() == QMetaType::QString;
               });
    default:
        return stored == type.id();
    }
}

void Defaults::Finalize::operator()(sqlite3_stmt *statement) const
{
    sqlite3_finalize(statement);
}

Defaults::Statement Defaults::prepare(const char *sql) const
{
    sqlite3_stmt *statement = nullptr;
    sqlite3_prepare_v2(database_, sql, -1, &statement, nullptr);
    return Statement(statement);
}

bool Defaults::run(const Statement &statement) const
{
    const bool done = sqlite3_step(statement.get()) == SQLITE_DONE;
    if (!done)
        qWarning("Settings: %s: %s", sqlite3_sql(statement.get()), sqlite3_errmsg(database_));
    sqlite3_reset(statement.get());
    return done;
}
