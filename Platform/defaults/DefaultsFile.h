#pragma once

struct sqlite3;
struct sqlite3_stmt;

/// The database behind one Defaults. A damaged one is set aside and begun anew. One that can't be opened for writing is
/// still read, and each lock() tries to open it again.
class DefaultsFile {
public:
    DefaultsFile(const QString &path, bool isOnNetwork);
    DefaultsFile(const DefaultsFile &) = delete;
    ~DefaultsFile();

    /// Other computers may have the file open too.
    const bool isOnNetwork;

    /// Changes when another program has written, not by our own writes. Nothing while one holds the file.
    std::optional<qint64> version() const;
    /// Invalid for a value that is absent or damaged. Nothing when the file can't be read.
    std::optional<QVariant> read(const QString &key) const;

    /// Keeps other programs from writing until commit() or unlock(). False when one of them doesn't let go.
    bool lock();
    /// Writes all or nothing, and unlocks. An invalid value removes its key.
    bool commit(const QHash<QString, QVariant> &values);
    void unlock();

    /// Frees the disk of values that were removed: until then they stand in the write-ahead log, and for ever in a
    /// damaged file that was set aside. False when some may be left.
    bool eraseTraces();

    /// Whether the disk has refused the file, or the latest write.
    bool isRefused() const { return copy_ || isWriteRefused_; }

private:
    struct Finalize {
        void operator()(sqlite3_stmt *statement) const;
    };
    using Statement = std::unique_ptr<sqlite3_stmt, Finalize>;

    int connect(std::chrono::milliseconds patience);
    int open(std::chrono::milliseconds patience, int tries = 9);
    int openInPlaceOfDamaged(std::chrono::milliseconds patience);
    QHash<QString, QVariant> readAll();
    void close();
    Statement prepare(const char *sql) const;
    int step(const Statement &statement, bool &isPatient) const;
    bool run(const Statement &statement);

    const QString path_;
    sqlite3 *database_ = nullptr;
    Statement version_, select_, insert_, delete_, begin_, commit_, rollback_;
    /// What the file held, while it can't be opened for writing.
    std::optional<QHash<QString, QVariant>> copy_;
    bool isWriteRefused_ = false;
    // A program that was stopped while it held the file is waited for once, not at every step.
    mutable bool isPatientReader_ = true;
    bool isPatientWriter_ = true;
};
