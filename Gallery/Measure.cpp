// Says what the application costs beside an empty Qt Quick window: the time from its start until the panel of
// the tray icon is drawn, and its memory. Plays the tray itself, and so needs a session of its own:
// `dbus-run-session xvfb-run build/plain/Gallery/Measure`.

#include <QDBusConnection>
#include <QDBusContext>
#include <QDBusMessage>
#include <QGuiApplication>
#include <QQmlApplicationEngine>
#include <QQuickWindow>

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
    /// Whether each new icon is clicked at once.
    bool clicks = true;

public Q_SLOTS:
    void RegisterStatusNotifierItem(const QString &)
    {
        const QString item = "org.kde.StatusNotifierItem";
        if (clicks)
            QDBusConnection::sessionBus().send(
                QDBusMessage::createMethodCall(message().service(), "/StatusNotifierItem", item, "Activate") << 0 << 0);
    }

private:
    bool isOpen_ = true;
};

/// What a process has for itself, and its share of what it has with others, once it has come to rest. Ends it.
int megabytesOf(QProcess &process)
{
    QEventLoop loop;
    QTimer::singleShot(1500, &loop, &QEventLoop::quit);
    loop.exec();
    QFile file(QString("/proc/%1/smaps_rollup").arg(process.processId()));
    if (!file.open(QFile::ReadOnly))
        qFatal("It ended too early");
    static const QRegularExpression share("\nPss: *(\\d+)");
    const int kilobytes = share.match(QString::fromUtf8(file.readAll())).captured(1).toInt();
    process.terminate();
    process.waitForFinished();
    return kilobytes / 1024;
}

/// Milliseconds until the first frame, megabytes then, and megabytes when nobody has clicked.
using Cost = std::array<int, 3>;

Cost measure(const QStringList &command, Tray &tray)
{
    QProcess process;
    process.setProcessChannelMode(QProcess::MergedChannels);
    QEventLoop loop;
    QObject::connect(&process, &QProcess::readyRead, &loop, [&] {
        if (process.readAll().toLower().contains("frame rendered"))
            loop.quit();
    });
    QObject::connect(&process, &QProcess::finished, &loop, &QEventLoop::quit);
    QElapsedTimer time;
    time.start();
    process.start(command[0], command.mid(1));
    loop.exec();
    const int drawn = int(time.elapsed());
    const int open = megabytesOf(process);

    tray.clicks = false;
    process.start(command[0], command.mid(1));
    const int atRest = megabytesOf(process);
    tray.clicks = true;
    return {drawn, open, atRest};
}

int showEmptyWindow()
{
    // The application draws in software too, unless the environment says otherwise.
    if (!qEnvironmentVariableIsSet("QT_QUICK_BACKEND"))
        QQuickWindow::setGraphicsApi(QSGRendererInterface::Software);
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
    Tray tray;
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
        std::printf("%-12s  drawn after %4d ms  %3d MB then  %3d MB at rest\n", name, median(0), median(1), median(2));
    }
}

#include "Measure.moc"
