#include "Platform/desktop/Application.h"

#include "Platform/desktop/Fingers.h"
#include "Platform/desktop/TilingDesktop.h"
#include "Platform/files/Files.h"

#include <QCursor>
#include <QElapsedTimer>
#include <QInputMethodEvent>
#include <QKeyEvent>
#include <QScopedValueRollback>
#include <QSessionManager>
#include <QStyleHints>

namespace {

/// Leaves out the clicks, taps, keys and words that the person didn't mean for the window that gets them.
class Application : public QApplication {
public:
    using QApplication::QApplication;

    bool notify(QObject *receiver, QEvent *event) override
    {
        switch (event->type()) {
        case QEvent::Show:
            if (receiver->isWindowType())
                noteOpening(receiver);
            break;
        case QEvent::MouseButtonPress:
            if (receiver == opened_ && isSecondClick(static_cast<QMouseEvent &>(*event)))
                return true;
            break;
        case QEvent::TouchBegin:
            // The pointer doesn't tell where the first tap was.
            if (receiver == opened_ && hasJustOpened())
                return true;
            break;
        case QEvent::KeyPress:
            if (isUnseenRepeat(static_cast<QKeyEvent &>(*event)))
                return notifyAsRepeat(receiver, static_cast<QKeyEvent &>(*event));
            break;
        case QEvent::KeyRelease:
            // What a screen reader gives back has no time, and may come in between.
            if (const auto &key = static_cast<QKeyEvent &>(*event); key.timestamp())
                lastRelease_ = momentOf(key);
            break;
        case QEvent::InputMethod:
            if (isEcho(static_cast<QInputMethodEvent &>(*event)))
                return true;
            break;
        default:
            break;
        }
        const QScopedValueRollback handling(isWindowBusy_, isWindowBusy_ || receiver->isWindowType());
        return QApplication::notify(receiver, event);
    }

    void noteOpening(const QObject *window)
    {
        opened_ = window;
        sinceOpening_.start();
        pointerAtOpening_ = QCursor::pos();
    }

private:
    using Moment = std::pair<int, quint64>;

    static Moment momentOf(const QKeyEvent &key) { return {key.key(), key.timestamp()}; }

    /// The first click of a double click may have gone to another program, such as our widget, and opened this window
    /// under the pointer.
    bool isSecondClick(const QMouseEvent &press) const
    {
        const auto distance = (press.globalPosition().toPoint() - pointerAtOpening_).manhattanLength();
        return hasJustOpened() && distance <= styleHints()->mouseDoubleClickDistance();
    }
    bool hasJustOpened() const { return !sinceOpening_.hasExpired(styleHints()->mouseDoubleClickInterval()); }

    /// On X11 a key that is held down goes up and down again and again. Qt takes such a press for the person's own when
    /// it hasn't read it yet as the key goes up. Both have one time, which no hand could do.
    bool isUnseenRepeat(const QKeyEvent &press) const
    {
        return !press.isAutoRepeat() && press.timestamp() && momentOf(press) == lastRelease_;
    }

    /// When a click, a tap or another window takes the keyboard from a field, Qt gives the field the word that the
    /// input method still holds. Some input methods then commit it once more, to whatever has the keyboard by now.
    bool isEcho(const QInputMethodEvent &event)
    {
        if (event.commitString().isEmpty())
            return false;
        const auto given = std::exchange(givenByQt_, isWindowBusy_ ? event.commitString() : QString());
        if (isWindowBusy_)
            sinceGiven_.start();
        return !isWindowBusy_ && event.commitString() == given && !sinceGiven_.hasExpired(300);
    }

    bool notifyAsRepeat(QObject *receiver, QKeyEvent &press)
    {
        QKeyEvent repeated(press.type(), press.key(), press.modifiers(), press.nativeScanCode(),
                           press.nativeVirtualKey(), press.nativeModifiers(), press.text(), true,
                           quint16(press.count()));
        const bool isTaken = QApplication::notify(receiver, &repeated);
        press.setAccepted(repeated.isAccepted());
        return isTaken;
    }

    /// The window that was opened or brought forward last; it may be gone.
    const QObject *opened_ = nullptr;
    QElapsedTimer sinceOpening_;
    QPoint pointerAtOpening_;
    Moment lastRelease_;
    /// A window handles an event. What input methods commit comes by another way.
    bool isWindowBusy_ = false;
    QString givenByQt_;
    QElapsedTimer sinceGiven_;
};

/// A variable that only Qt is to see, as it starts. The programs that this one starts get it as it was.
class VariableForQt {
public:
    VariableForQt(const char *name, const QByteArray &value) : name_(name), before_(qgetenv(name))
    {
        qputenv(name, value);
    }
    ~VariableForQt() { before_.isNull() ? qunsetenv(name_) : qputenv(name_, before_); }
    Q_DISABLE_COPY(VariableForQt)

private:
    const char *name_;
    const QByteArray before_;
};

/// Xfce's "Window scaling", which it tells only to programs that use GTK.
QByteArray xfceScale()
{
    if (qgetenv("XDG_CURRENT_DESKTOP") != "XFCE")
        return {};
    const auto folder = QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation);
    const auto settings = Files::read(folder + "/xfce4/xfconf/xfce-perchannel-xml/xsettings.xml");
    static const QRegularExpression scale(R"("WindowScalingFactor" type="int" value="(\d+))");
    return scale.match(QString::fromUtf8(settings.value_or(QByteArray()))).captured(1).toLatin1();
}

} // namespace

std::unique_ptr<QApplication> applicationPreferringX11(int &argc, char **argv)
{
    std::list<VariableForQt> variables;
    const auto platform = qgetenv("QT_QPA_PLATFORM");
    if (qEnvironmentVariableIsSet("DISPLAY") && (platform.isEmpty() || platform.startsWith("wayland")))
        variables.emplace_back("QT_QPA_PLATFORM", TilingDesktop::isSway() ? "wayland;xcb" : "xcb;wayland");
    if (const auto scale = xfceScale(); !scale.isEmpty() && !qEnvironmentVariableIsSet("QT_SCALE_FACTOR"))
        variables.emplace_back("QT_SCALE_FACTOR", scale);
    // Or Qt would ask only once whether a screen reader runs, and never hear of one that is started later. It reads
    // this when the bus for that appears, which in some sessions is not before the reader does.
    qputenv("QT_LINUX_ACCESSIBILITY_ALWAYS_ON", "1");
    auto application = std::make_unique<Application>(argc, argv);
    variables.clear();
    // A desktop that restores its last session starts what ran then: beside the start at login, and against the switch
    // for that.
    const auto stayOut = [](QSessionManager &session) { session.setRestartHint(QSessionManager::RestartNever); };
    QObject::connect(application.get(), &QGuiApplication::saveStateRequest, stayOut);
    application->installEventFilter(new Fingers(application.get()));
    return application;
}

void noteOpening(const QWindow &window)
{
    if (auto *application = dynamic_cast<Application *>(qApp))
        application->noteOpening(&window);
}
