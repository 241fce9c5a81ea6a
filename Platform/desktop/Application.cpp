#include "Platform/desktop/Application.h"

#include <QKeyEvent>
#include <QSessionManager>

namespace {

/// On X11 a key that is held down goes up and down again and again. Qt takes such a press for the person's own when it
/// hasn't read it yet as the key goes up. Both have one time, which no hand could do. Keys that come by way of a screen
/// reader have none.
class Application : public QApplication {
public:
    using QApplication::QApplication;

    bool notify(QObject *receiver, QEvent *event) override
    {
        if (event->type() != QEvent::KeyPress && event->type() != QEvent::KeyRelease)
            return QApplication::notify(receiver, event);
        const auto &key = static_cast<QKeyEvent &>(*event);
        const std::pair moment(key.key(), key.timestamp());
        if (event->type() == QEvent::KeyRelease)
            lastRelease_ = moment;
        if (event->type() == QEvent::KeyRelease || key.isAutoRepeat() || !key.timestamp() || moment != lastRelease_)
            return QApplication::notify(receiver, event);
        QKeyEvent repeated(key.type(), key.key(), key.modifiers(), key.nativeScanCode(), key.nativeVirtualKey(),
                           key.nativeModifiers(), key.text(), true, quint16(key.count()));
        const bool isTaken = QApplication::notify(receiver, &repeated);
        event->setAccepted(repeated.isAccepted());
        return isTaken;
    }

private:
    std::pair<int, quint64> lastRelease_;
};

} // namespace

std::unique_ptr<QApplication> applicationPreferringX11(int &argc, char **argv)
{
    constexpr auto variable = "QT_QPA_PLATFORM";
    const auto given = qgetenv(variable);
    if (qEnvironmentVariableIsSet("DISPLAY") && (given.isEmpty() || given.startsWith("wayland")))
        qputenv(variable, "xcb;wayland");
    auto application = std::make_unique<Application>(argc, argv);
    // The programs that this one starts get the variable as it was.
    given.isEmpty() ? qunsetenv(variable) : qputenv(variable, given);
    // A desktop that restores its last session starts what ran then: beside the start at login, and against the switch
    // for that.
    const auto stayOut = [](QSessionManager &session) { session.setRestartHint(QSessionManager::RestartNever); };
    QObject::connect(application.get(), &QGuiApplication::saveStateRequest, stayOut);
    return application;
}
