#include "Platform/defaults/DefaultsFile.h"

#include "Platform/files/Files.h"

#include <fcntl.h>
#include <sqlite3.h>

namespace {

/// How long a program waits for another one that is writing.
constexpr auto patience = std::chrono::milliseconds(5000);

/// Whether the file is damaged, by the result of setting it up: a plain error comes only from a table that is not as
/// we made it, and an abort from a failed check.
bool isDamage(int result)
{
    return result == SQLITE_CORRUPT || result == SQLITE_NOTADB || result == SQLITE_ERROR || result == SQLITE_ABORT;
}

int execute(sqlite3 *database, const char *sql)
{
    return sqlite3_exec(database, sql, nullptr, nullptr, nullptr);
}

/// For a question with one answer. Another one than this is an abort.
int expect(const char *answer, sqlite3 *database, const char *question)
{
    const auto compare = [](void *answer, int, char **values, char **) {
        return int(qstrcmp(values[0], static_cast<const char *>(answer)) != 0);
    };
    return sqlite3_exec(database, question, compare, const_cast<char *>(answer), nullptr);
}

void bindKey(sqlite3_stmt *statement, const QString &key)
{
    sqlite3_bind_text16(statement, 1, key.utf16(), int(key.size() * 2), SQLITE_STATIC);
}

/// Of a row that begins with the value.
QVariant valueIn(sqlite3_stmt *row)
{
    const auto *bytes = static_cast<const char *>(sqlite3_column_blob(row, 0));
    QCborParserError parsing;
    const auto stored = QCborValue::fromCbor(bytes, sqlite3_column_bytes(row, 0), &parsing);
    return parsing.error == QCborError::NoError ? stored.toVariant() : QVariant();
}

QString damagedName(const QString &path)
{
    return path + ".damaged";
}

/// Without a lock service, as NFS may be, every lock fails, and SQLite would wait for a program that holds it.
bool canLockFilesIn(const QString &folder)
{
    QTemporaryFile file(folder + "/XXXXXX");
    struct flock lock{.l_type = F_WRLCK, .l_whence = SEEK_SET};
    return !file.open() || fcntl(file.handle(), F_SETLK, &lock) == 0 || errno != ENOLCK;
}

} // namespace

DefaultsFile::DefaultsFile(const QString &path, bool isOnNetwork) : isOnNetwork(isOnNetwork), path_(path)
{
    if (const int result = connect(patience); result != SQLITE_OK) {
        qWarning("Settings are not kept: %s: %s", qPrintable(path), sqlite3_errstr(result));
        copy_ = readAll();
    }
}

DefaultsFile::~DefaultsFile()
{
    // Statements may go after the connection was closed: it lives on until the last one has gone.
    sqlite3_close_v2(database_);
}

/// Opens the file for writing, mends it if need be, and prepares what is done with it.
int DefaultsFile::connect(std::chrono::milliseconds patience)
{
    int result = open(patience);
    if (isDamage(result))
        result = openInPlaceOfDamaged(patience);
    if (result != SQLITE_OK) {
        close();
        return result;
    }
    version_ = prepare("PRAGMA data_version");
    select_ = prepare("SELECT value FROM defaults WHERE key = ?1");
    insert_ = prepare("INSERT INTO defaults VALUES (?1, ?2) ON CONFLICT DO UPDATE SET value = ?2");
    delete_ = prepare("DELETE FROM defaults WHERE key = ?1");
    begin_ = prepare("BEGIN IMMEDIATE");
    commit_ = prepare("COMMIT");
    rollback_ = prepare("ROLLBACK");
    return result;
}

void DefaultsFile::close()
{
    sqlite3_close(std::exchange(database_, nullptr));
}

int DefaultsFile::open(std::chrono::milliseconds patience, int tries)
{
    close();
    const auto folder = QFileInfo(path_).path();
    Files::makeFolder(folder);
    if (isOnNetwork && !canLockFilesIn(folder))
        return SQLITE_IOERR_LOCK;
    const int flags = SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE | SQLITE_OPEN_URI;
    if (const int result = sqlite3_open_v2(qUtf8Printable(path_), &database_, flags, nullptr); result != SQLITE_OK)
        return result;
    QFile::setPermissions(path_, QFile::ReadOwner | QFile::WriteOwner);
    // With a write-ahead log readers never wait for writers, and a commit doesn't wait for the disk. But its users must
    // share memory. Whoever is alone with a file needs none to give up its log; otherwise a later start does it. Two
    // that start together keep each other from that, until one leaves for a moment.
    if (isOnNetwork
        && execute(database_, "PRAGMA locking_mode = EXCLUSIVE; PRAGMA journal_mode = TRUNCATE") == SQLITE_BUSY
        && tries > 1 && patience.count() > 0) {
        close();
        QThread::msleep(QRandomGenerator::global()->bounded(1, 41));
        return open(patience, tries - 1);
    }
    sqlite3_busy_timeout(database_, int(patience.count()));
    // The computer on whose own disk the home lies leaves a file as the others need it.
    const bool isShared =
        isOnNetwork || (QFileInfo(path_).size() > 0 && expect("wal", database_, "PRAGMA journal_mode") == SQLITE_ABORT);
    const auto setUp = [&] {
        if (isShared)
            execute(database_, "PRAGMA locking_mode = NORMAL; PRAGMA journal_mode = TRUNCATE");
        else if (const int result = execute(database_, "PRAGMA journal_mode = WAL"); result != SQLITE_OK)
            return result;
        const int result =
            execute(database_,
                    "PRAGMA synchronous = NORMAL;"
                    "CREATE TABLE IF NOT EXISTS defaults (key TEXT PRIMARY KEY, value BLOB) WITHOUT ROWID;"
                    "SELECT key, value FROM defaults LIMIT 0");
        return result != SQLITE_OK ? result : expect("ok", database_, "PRAGMA quick_check(1)");
    };
    // SQLite doesn't wait by itself for another program that is setting up the same file.
    int result = setUp();
    for (const QDeadlineTimer limit(patience); result == SQLITE_BUSY && !limit.hasExpired(); result = setUp())
        QThread::msleep(1);
    return result;
}

int DefaultsFile::openInPlaceOfDamaged(std::chrono::milliseconds patience)
{
    // Another program may have met the same damage, and mended it already.
    QLockFile mending(path_ + ".lock");
    mending.tryLock(patience);
    if (const int result = open(patience); !isDamage(result))
        return result;
    qWarning("Settings are damaged, and begun anew: %s", qPrintable(path_));
    close();
    Files::move(path_, damagedName(path_));
    for (const auto *part : {"-journal", "-wal", "-shm"})
        Files::remove(path_ + part);
    return open(patience);
}

/// Reads what a file holds that can't be opened for writing. Not a byte is written beside it.
QHash<QString, QVariant> DefaultsFile::readAll()
{
    // After a crash the latest values stand in the log alone. As its only user we need no index of it on the disk.
    const auto *way = QFileInfo(path_ + "-wal").size() > 0 ? "?mode=ro&vfs=unix-none" : "?immutable=1";
    const QString uri = QUrl::fromLocalFile(path_).toString(QUrl::FullyEncoded) + way;
    sqlite3_open_v2(qUtf8Printable(uri), &database_, SQLITE_OPEN_READONLY | SQLITE_OPEN_URI, nullptr);
    execute(database_, "PRAGMA locking_mode = EXCLUSIVE");
    sqlite3_db_config(database_, SQLITE_DBCONFIG_NO_CKPT_ON_CLOSE, 1, nullptr);
    QHash<QString, QVariant> values;
    {
        const auto all = prepare("SELECT value, key FROM defaults");
        while (sqlite3_step(all.get()) == SQLITE_ROW)
            values.insert(QString::fromUtf16(static_cast<const char16_t *>(sqlite3_column_text16(all.get(), 1))),
                          valueIn(all.get()));
    }
    close();
    return values;
}

std::optional<qint64> DefaultsFile::version() const
{
    if (copy_)
        return -1;
    std::optional<qint64> version;
    if (step(version_, isPatientReader_) == SQLITE_ROW)
        version = sqlite3_column_int64(version_.get(), 0);
    sqlite3_reset(version_.get());
    return version;
}

std::optional<QVariant> DefaultsFile::read(const QString &key) const
{
    if (copy_)
        return copy_->value(key);
    std::optional<QVariant> value;
    bindKey(select_.get(), key);
    const int result = step(select_, isPatientReader_);
    if (result == SQLITE_ROW)
        value = valueIn(select_.get());
    else if (result == SQLITE_DONE)
        value.emplace();
    else
        qWarning("Settings: can't read %s: %s", qPrintable(key), sqlite3_errmsg(database_));
    sqlite3_reset(select_.get());
    return value;
}

bool DefaultsFile::lock()
{
    if (copy_ && connect({}) != SQLITE_OK)
        return false;
    copy_.reset();
    return run(begin_);
}

bool DefaultsFile::commit(const QHash<QString, QVariant> &values)
{
    const auto write = [&](const QString &key) {
        const auto &statement = values[key].isValid() ? insert_ : delete_;
        const QByteArray bytes = QCborValue::fromVariant(values[key]).toCbor();
        bindKey(statement.get(), key);
        sqlite3_bind_blob(insert_.get(), 2, bytes.constData(), int(bytes.size()), SQLITE_STATIC);
        return run(statement);
    };
    if (!std::all_of(values.keyBegin(), values.keyEnd(), write) || !run(commit_)) {
        unlock();
        return false;
    }
    isWriteRefused_ = false;
    return true;
}

void DefaultsFile::unlock()
{
    if (!sqlite3_get_autocommit(database_))
        run(rollback_);
}

bool DefaultsFile::eraseTraces()
{
    Files::remove(damagedName(path_));
    if (copy_)
        return false;
    // SQLite wipes what it removes, but leaves copies where it has moved entries from page to page.
    int result = execute(database_, "VACUUM");
    if (result == SQLITE_OK)
        result = sqlite3_wal_checkpoint_v2(database_, nullptr, SQLITE_CHECKPOINT_TRUNCATE, nullptr, nullptr);
    if (result != SQLITE_OK)
        qWarning("Settings: removed values stay on the disk for now: %s", sqlite3_errstr(result));
    return result == SQLITE_OK;
}

void DefaultsFile::Finalize::operator()(sqlite3_stmt *statement) const
{
    sqlite3_finalize(statement);
}

DefaultsFile::Statement DefaultsFile::prepare(const char *sql) const
{
    sqlite3_stmt *statement = nullptr;
    sqlite3_prepare_v2(database_, sql, -1, &statement, nullptr);
    return Statement(statement);
}

int DefaultsFile::step(const Statement &statement, bool &isPatient) const
{
    sqlite3_busy_timeout(database_, isPatient ? int(patience.count()) : 0);
    const int result = sqlite3_step(statement.get());
    isPatient = result != SQLITE_BUSY;
    return result;
}

bool DefaultsFile::run(const Statement &statement)
{
    const int result = step(statement, isPatientWriter_);
    if (result != SQLITE_DONE) {
        qWarning("Settings: %s: %s", sqlite3_sql(statement.get()), sqlite3_errmsg(database_));
        isWriteRefused_ |= result != SQLITE_BUSY;
    }
    sqlite3_reset(statement.get());
    return result == SQLITE_DONE;
}
