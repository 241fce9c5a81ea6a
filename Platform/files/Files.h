#pragma once

/// The person's folders, and files that are read and replaced whole. Everything written here is
/// readable by its owner only. The functions on paths may be called from a worker too.
class Files {
public:
    static Files &shared();

    Files();
    /// For tests: all folders lie below `root`.
    explicit Files(const QString &root);

    /// The folder that the programs of one app group share; nothing when it can't be had.
    std::optional<QString> container(const QString &group) const;
    /// The running program's own folder, outside of any container.
    QString library() const { return library_; }
    QString cache() const { return cache_; }

    /// True when the folder is there afterwards.
    static bool makeFolder(const QString &path);
    static std::optional<QByteArray> read(const QString &path);
    /// Puts a whole new file in place. Who reads meanwhile gets the old one or the new one, never a part.
    static bool replace(const QString &path, const QByteArray &content);
    static bool append(const QString &path, const QByteArray &content);
    /// The names of the files in a folder, sorted.
    static QStringList list(const QString &folder);
    /// Takes the place of what is at `to`.
    static bool move(const QString &from, const QString &to);
    /// A folder goes with all that is in it. True when nothing is left, so for a missing file too.
    static bool remove(const QString &path);
    /// Whether other computers may use the folder at the same time.
    static bool isOnNetwork(const QString &folder);
    /// In seconds since 1970, like Clock::now().
    static std::optional<double> modified(const QString &path);

private:
    QString containers_;
    QString library_;
    QString cache_;
};
