#include "Platform/desktop/AnnouncedStart.h"

#define SN_API_NOT_YET_FROZEN
#include <libsn/sn.h>

namespace {

template <class T> using Owned = std::unique_ptr<T, void (*)(T *)>;

constexpr auto tokenVariable = "XDG_ACTIVATION_TOKEN";

/// A connection of its own to the X server, on which nobody else waits for events.
struct Server {
    int screen = 0;
    const Owned<xcb_connection_t> connection{xcb_connect(nullptr, &screen), xcb_disconnect};
    const Owned<SnDisplay> display{isThere() ? sn_xcb_display_new(connection.get(), nullptr, nullptr) : nullptr,
                                   sn_display_unref};

    /// Whoever leaves before the server has read everything isn't heard to the end.
    ~Server() { free(xcb_get_input_focus_reply(connection.get(), xcb_get_input_focus(connection.get()), nullptr)); }

    bool isThere() const { return !xcb_connection_has_error(connection.get()); }
};

/// The server's present time, which only events tell.
xcb_timestamp_t timeOf(xcb_connection_t *server)
{
    const auto window = xcb_generate_id(server);
    const auto root = xcb_setup_roots_iterator(xcb_get_setup(server)).data->root;
    const quint32 changes = XCB_EVENT_MASK_PROPERTY_CHANGE;
    xcb_create_window(server, 0, window, root, 0, 0, 1, 1, 0, XCB_WINDOW_CLASS_INPUT_ONLY, 0, XCB_CW_EVENT_MASK,
                      &changes);
    xcb_change_property(server, XCB_PROP_MODE_REPLACE, window, XCB_ATOM_WM_NAME, XCB_ATOM_STRING, 8, 0, nullptr);
    xcb_flush(server);
    const std::unique_ptr<xcb_generic_event_t, decltype(&free)> event(xcb_wait_for_event(server), free);
    return event ? reinterpret_cast<xcb_property_notify_event_t *>(event.get())->time : XCB_CURRENT_TIME;
}

/// Its id; empty without an X server.
QString announce()
{
    const Server server;
    if (!server.isThere())
        return {};
    const Owned<SnLauncherContext> start(sn_launcher_context_new(server.display.get(), server.screen),
                                         sn_launcher_context_unref);
    sn_launcher_context_initiate(start.get(), qUtf8Printable(QCoreApplication::applicationName()), "program",
                                 timeOf(server.connection.get()));
    return sn_launcher_context_get_startup_id(start.get());
}

} // namespace

bool AnnouncedStart::isGnome()
{
    return qEnvironmentVariable("XDG_CURRENT_DESKTOP").split(':').contains("GNOME");
}

bool AnnouncedStart::isNeeded()
{
    return isGnome() && qEnvironmentVariableIsSet("WAYLAND_DISPLAY");
}

bool AnnouncedStart::of(const QString &program, const QStringList &arguments)
{
    QProcess process;
    process.setProgram(program);
    process.setArguments(arguments);
    if (const auto id = isNeeded() ? announce() : QString(); !id.isEmpty()) {
        auto environment = QProcessEnvironment::systemEnvironment();
        environment.insert(tokenVariable, id);
        // Where programs on X11 look for it.
        environment.insert("DESKTOP_STARTUP_ID", id);
        process.setProcessEnvironment(environment);
    }
    return process.startDetached();
}

void AnnouncedStart::endOurs()
{
    const auto token = qgetenv(tokenVariable);
    if (token.isEmpty() || !isGnome())
        return;
    const Server server;
    // Without it, Qt uses the token itself.
    if (!server.isThere())
        return;
    const Owned<SnLauncheeContext> start(
        sn_launchee_context_new(server.display.get(), server.screen, token.constData()), sn_launchee_context_unref);
    sn_launchee_context_complete(start.get());
    qunsetenv(tokenVariable);
}

void AnnouncedStart::endLast()
{
    if (!isGnome() || !qEnvironmentVariableIsSet(tokenVariable))
        return;
    QThread::msleep(announcement.count());
    endOurs();
}
