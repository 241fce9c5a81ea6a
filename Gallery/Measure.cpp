// Says what the application costs beside an empty Qt Quick window: the time from its start until the panel of
// the tray icon is drawn, and its memory. Plays the tray itself, and so needs a session of its own:
// `dbus-run-session xvfb-run build/plain/Gallery/Measure`.

#include <QDBusConnection>
#include <QDBusContext>
#include <QDBusMessage>
#include <QGuiApplication>
#include <QQmlApplicationEngine>

namespace {

class Tray : public QObject, protected QDBusContext {
    Q_OBJECT
    Q_CLASSINFO("D-Bus Interface", "org.kde.StatusNotifierWatcher")
    Q_PROPERTY(bool IsStatusNotifierHostRegistered MEMBER isOpen_)

public:
    Tray()
    {
        auto bus = QDBusConnection::sessionBus();
        bus.registerObject("/StatusNotifierWatcher", this, QDBusConnection::ExportAllContents);
        if (!bus.registerService("org.kde.StatusNotifierWatcher"))
            qFatal("There is a tray already");
    }
    void click() const
    {
        const QString item = "org.kde.StatusNotifierItem";
        QDBusConnection::sessionBus().send(
            QDBusMessage::createMethodCall(owner_, "/StatusNotifierItem", item, "Activate") << 0 << 0);
    }

public Q_SLOTS:
    void RegisterStatusNotifierItem(const QString &)
    {
        owner_ = message().service();
        click();
    }

private:
    bool isOpen_ = true;
    QString owner_;
};

void rest()
{
    QEventLoop loop;
    QTimer::singleShot(1500, &loop, &QEventLoop::quit);
    loop.exec();
}

/// What a process has for itself, and its share of what it has with others.
int megabytesOf(const QProcess &process)
{
    QFile file(QString("/proc/%1/smaps_rollup").arg(process.processId()));
    if (!file.open(QFile::ReadOnly))
        return 0;
    const QRegularExpression share("\nPss: *(\\d+)");
    return share.match(QString::fromUtf8(file.readAll())).captured(1).toInt() / 1024;
}

/// Milliseconds until the first frame, megabytes then, and megabytes after another click on the tray icon.
using Cost = std::array<int, 3>;

Cost measure(const QStringList &command, const Tray &tray)
{
    QProcess process;
    process.setProcessChannelMode(QProcess::MergedChannels);
    QEventLoop loop;
    QObject::connect(&process, &QProcess::finished, &loop, [] { qFatal("It ended too early"); });
    QObject::connect(&process, &QProcess::readyRead, &loop, [&] {
        if (process.readAll().contains("frame rendered"))
            loop.quit();
    });
    QElapsedTimer time;
    time.start();
    process.start(command[0], command.mid(1));
    loop.exec();
    const int drawn = int(time.elapsed());
    rest();
    const int open = megabytesOf(process);
    tray.click();
    rest();
    const int closed = megabytesOf(process);
    process.disconnect();
    process.terminate();
    process.waitForFinished();
    return {drawn, open, closed};
}

int showEmptyWindow()
{
    QQmlApplicationEngine engine;
    engine.loadData("import QtQuick; Window { visible: true; width: 320; height: 480 }");
    return QGuiApplication::exec();
}

} // namespace

int main(int argc, char **argv)
{
    const QGuiApplication application(argc, argv);
    if (application.arguments().contains("--empty"))
        return showEmptyWindow();

    qputenv("QT_LOGGING_RULES", "qt.scenegraph.time.renderloop=true");
    const Tray tray;
    const QString folder = QCoreApplication::applicationDirPath();
    const std::pair<const char *, QStringList> programs[]{
        {"empty window", {folder + "/Measure", "--empty"}},
        {"application", {folder + "/../TAVIONE/TAVIONE"}},
    };
    for (const auto &[name, command] : programs) {
        std::array<Cost, 5> costs;
        for (auto &cost : costs)
            cost = measure(command, tray);
        const auto median = [&](int which) {
            std::ranges::sort(costs, {}, [&](const Cost &cost) { return cost[which]; });
            return costs[costs.size() / 2][which];
        };
        std::printf("%-12s  drawn after %4d ms  %3d MB open  %3d MB closed\n", name, median(0), median(1), median(2));
    }
}

#include "Measure.moc"
