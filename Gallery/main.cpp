// Draws windows, pages and sheets of components to pictures, without a display: `./run --look NAME`, with
// `--light`, `--size 420x720`, `--language ar`; `gallery` draws all in both looks. Not part of the product.

#include "Platform/defaults/Defaults.h"
#include "Platform/texts/Texts.h"
#include "Platform/world/World.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/protection/ProtectionKindStyle.h"
#include "TAVIONE/shell/Interface.h"
#include "TAVIONE/shell/MacQuitCoordinator.h"
#include "TAVIONE/shell/MacWindowManager.h"
#include "TAVIUIKit/messages/SystemMessage.h"
#include "TAVIUIKit/theme/Theme.h"

#include <QCommandLineParser>
#include <QGuiApplication>
#include <QQmlContext>
#include <QQmlEngine>
#include <QQuickItem>
#include <QQuickView>

namespace {

constexpr auto folder = "build/look";

/// Animations that end get this time to do so, in milliseconds.
int patience = 700;
/// Whether some markup has a fault that doesn't keep it from being drawn.
bool complained = false;

void noteComplaints(QtMsgType, const QMessageLogContext &, const QString &line)
{
    complained |= line.startsWith("qrc:/");
    std::fprintf(stderr, "%s\n", qPrintable(line));
}

QVariantList messages()
{
    const auto message = [](const SystemMessage &message) { return QVariant::fromValue(message); };
    return {message({.kind = SystemMessageKind::Error,
                     .title = "No connection",
                     .message = "The service could not be reached. Check your network and try again.",
                     .primaryLabel = "Try again",
                     .secondaryLabel = "Not now",
                     .showsClose = true}),
            message({.kind = SystemMessageKind::Success,
                     .title = "Account linked",
                     .message = "You can now sign in with Google, too.",
                     .primaryLabel = "Good"}),
            message({.kind = SystemMessageKind::Notice,
                     .title = "Permission is missing",
                     .message = "Without it no connection can be made.",
                     .primaryLabel = "Allow",
                     .showCommunity = true})};
}

bool save(QQuickView &view, const QString &name, QSize size)
{
    if (!size.isEmpty())
        view.resize(size);
    view.show();
    QTimer::singleShot(patience, &view, [] { QGuiApplication::exit(); });
    QGuiApplication::exec();
    const QString file = QString("%1/%2-%3.png").arg(folder, name, Theme::isApplicationDark() ? "dark" : "light");
    const bool saved = QDir().mkpath(folder) && view.grabWindow().save(file);
    qInfo("%s", qPrintable(file));
    return saved;
}

bool drawSheet(const QString &name, QSize size)
{
    QQuickView view(&Interface::shared(), nullptr);
    view.rootContext()->setContextProperty("symbolNames", QDir(":/symbols").entryList());
    view.rootContext()->setContextProperty("messages", messages());
    QVariantList kinds;
    for (const auto category : dnsProtectionCategories)
        kinds << QVariant::fromValue(ProtectionKindStyle(category));
    view.rootContext()->setContextProperty("protectionKinds", kinds);
    view.setSource(QUrl("qrc:/sheets/" + name + ".qml"));
    if (view.status() != QQuickView::Ready)
        return false;
    view.setResizeMode(size.isEmpty() ? QQuickView::SizeViewToRootObject : QQuickView::SizeRootObjectToView);
    return save(view, name, size);
}

/// A page as it stands in a window.
bool drawPage(const QString &name, QSize size)
{
    QQuickView view(&Interface::shared(), nullptr);
    view.setInitialProperties({{"page", name}});
    view.setSource(QUrl("qrc:/qml/TAVIONE/WindowRoot.qml"));
    view.setResizeMode(QQuickView::SizeRootObjectToView);
    return save(view, name, size.isEmpty() ? QSize(480, 640) : size);
}

const auto windowKinds = QMetaEnum::fromType<MacWindowManager::Kind>();

bool drawWindow(MacWindowManager::Kind kind, QSize size)
{
    auto &windows = MacWindowManager::shared();
    const bool saved = save(windows.show(kind), windowKinds.valueToKey(kind), size);
    windows.close(kind);
    return saved;
}

/// What is asked when somebody quits while the VPN is connected.
bool drawQuitQuestion(QSize size)
{
    MacQuitCoordinator::shared();
    VPNManager::shared().setStatus(VPNStatus::connected);
    QEvent quit(QEvent::Quit);
    QCoreApplication::sendEvent(qApp, &quit);
    while (!QGuiApplication::modalWindow())
        QCoreApplication::processEvents();
    auto &question = static_cast<QQuickView &>(*QGuiApplication::modalWindow());
    const bool saved = save(question, "QuitQuestion", size);
    question.close();
    return saved;
}

bool draw(const QString &name, bool dark, QSize size)
{
    Theme::choose(dark ? "dark" : "light");
    if (name == "Panel")
        return save(MacWindowManager::shared().panel(), name, size);
    if (name == "QuitQuestion")
        return drawQuitQuestion(size);
    if (QFile::exists(":/qml/TAVIONE/" + name + ".qml"))
        return drawPage(name, size);
    const int kind = windowKinds.keyToValue(name.toLatin1().constData());
    return kind < 0 ? drawSheet(name, size) : drawWindow(MacWindowManager::Kind(kind), size);
}

} // namespace

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    qputenv("QT_QUICK_BACKEND", "software");
    qInstallMessageHandler(noteComplaints);
    const QGuiApplication application(argc, argv);
    World world;
    world.provide<DefaultsSuites>(std::make_shared<DefaultsSuites>(DefaultsSuites::InMemory));

    QCommandLineParser parser;
    parser.addPositionalArgument("names", "windows, pages and sheets to draw, or \"gallery\" for all");
    parser.addOptions({{"light", "in the light look"},
                       {"size", "of the picture", "WIDTHxHEIGHT"},
                       {"language", "of the texts, and its direction", "CODE"},
                       {"quick", "without waiting for animations to end"}});
    parser.addHelpOption();
    parser.process(application);

    const auto size = parser.value("size").split('x');
    const QSize picture = size.size() == 2 ? QSize(size[0].toInt(), size[1].toInt()) : QSize();
    QStringList names = parser.positionalArguments();
    const bool all = names.isEmpty() || names.contains("gallery");
    if (all) {
        names = {"Panel", "QuitQuestion"};
        for (int i = 0; i < windowKinds.keyCount(); ++i)
            names << windowKinds.key(i);
        for (const auto &sheet : QDir(":/sheets").entryList())
            if (sheet != "Ground.qml")
                names << sheet.chopped(4);
    }
    if (parser.isSet("language")) {
        Texts::shared().language = parser.value("language");
        QGuiApplication::setLayoutDirection(QLocale(parser.value("language")).textDirection());
    }
    if (parser.isSet("quick"))
        patience = 50;
    bool good = true;
    for (const auto &name : names) {
        if (all || !parser.isSet("light"))
            good &= draw(name, true, picture);
        if (all || parser.isSet("light"))
            good &= draw(name, false, picture);
    }
    return good && !complained ? 0 : 1;
}
