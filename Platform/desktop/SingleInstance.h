#pragma once

#include <QLocalServer>
#include <QLockFile>

/// Lets a person have the program running once. A second start hands its links to the first and ends:
///
///     SingleInstance instance("name-of-the-program");
///     if (!instance.isFirst())
///         return instance.handOver(links) ? 0 : 1;
class SingleInstance : public QObject {
    Q_OBJECT
public:
    explicit SingleInstance(const QString &name);
    /// Whether some process is the first instance of that name now.
    static bool isRunning(const QString &name);

    /// True as well where no lock can be had at all.
    bool isFirst() const { return lock_.error() != QLockFile::LockFailedError; }
    /// Whether the windows of the first instance are out of sight here: it runs in another desktop session of the
    /// person, such as one from afar.
    bool isInOtherSession() const;
    /// Without links the first instance is asked to show itself.
    bool handOver(const QStringList &links) const;

Q_SIGNALS:
    void reopened();
    void linksArrived(const QStringList &links);

private:
    void receive();

    QString place_;
    QLockFile lock_;
    QLocalServer server_;
};
