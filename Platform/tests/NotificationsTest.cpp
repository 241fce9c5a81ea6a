/*
 * Exercises BusNotifications over a bus that the test provides, with Service playing the desktop's
 * notification server. A call from the client reaches Service::handleMessage, which answers it and
 * records in onScreen what a person would see; the tests compare that map with what they expect.
 * Going the other way, click and expire send the signals that a desktop sends. The later tests
 * leave the screen aside and ask for permission under the switches of several desktops, or have
 * the settings opened through scripts. Those put environment variables in place before the client
 * looks at them.
 */
#include "Platform/desktop/GnomeSetting.h"
#include "Platform/files/Files.h"
#include "Platform/notifications/BusNotifications.h"
#include "Platform/process/Program.h"
#include "Platform/testing/EmptyBus.h"
#include "Platform/testing/TestWorld.h"
#include "Platform/values/Messages.h"

#include <gtest/gtest.h>

#include <QtDBus>

namespace {

/// The desktop's side.
class Service : public QDBusVirtualObject {
public:
    Service(QDBusConnection bus, QStringList capabilities, QString product = "other")
        : bus_(std::move(bus)), capabilities_(std::move(capabilities)), product_(std::move(product))
    {
        // The object comes before the name, since calls may arrive as soon as the name is owned,
        // and they need something at the path that answers.
        bus_.registerVirtualObject("/org/freedesktop/Notifications", this);
        bus_.registerService(name);
    }
    // Giving up the name lets a later Service on the same bus take it, as tests that replace the
    // server or change its product need.
    ~Service() override { bus_.unregisterService(name); }

    /// "title: body", by number; "!" follows where it is urgent.
    QMap<uint, QString> onScreen;
    // While this is set, handleMessage reports a call as handled but sends no reply, so the caller
    // is left waiting instead of getting an error.
    std::atomic<bool> hangs = false;

    // The number isn't looked up in onScreen, so a test can also click one that this client never
    // received.
    void click(uint number) { tell("ActionInvoked", {number, "default"}); }
    // Both a test and CloseNotification end up here, so the same signal with the same reason goes
    // out for either.
    void expire(uint number)
    {
        onScreen.remove(number);
        tell("NotificationClosed", {number, 1u});
    }

    QString introspect(const QString &) const override { return {}; }
    bool handleMessage(const QDBusMessage &call, const QDBusConnection &bus) override
    {
        if (hangs)
            return true;
        if (call.member() == "GetCapabilities")
            return bus.send(call.createReply(QVariant(capabilities_)));
        if (call.member() == "GetServerInformation")
            return bus.send(call.createReply({product_, "vendor", "1", "1.2"}));
        if (call.member() == "CloseNotification") {
            expire(call.arguments()[0].toUInt());
            return bus.send(call.createReply());
        }
        // This is the signature of Notify. Of its arguments, 1 is the number to replace, 3 the
        // title, 4 the body and 6 the hints that hold the urgency.
        if (call.signature() != "susssasa{sv}i")
            return false;
        const auto replaces = call.arguments()[1].toUInt();
        // Zero asks for a new notification. It gets the size of the map plus one: 1 on an empty
        // screen, 2 beside a foreign one, and 1 again once the sole one has expired.
        const uint number = replaces ? replaces : uint(onScreen.size() + 1);
        // Plasma changes one that has left the screen only in its history.
        if (replaces && !onScreen.contains(replaces))
            return bus.send(call.createReply(number));
        const bool isUrgent = qdbus_cast<QVariantMap>(call.arguments()[6])["urgency"] == 2;
        // GNOME 48 draws a change before it knows its urgency.
        const bool wasUrgent = std::exchange(urgent_[number], isUrgent);
        // A new notification shows its own urgency, a replaced one that of the call before. If
        // number 1 is urgent and an ordinary call replaces it, the "!" stays; a second ordinary
        // call removes it.
        onScreen[number] = call.arguments()[3].toString() + ": " + call.arguments()[4].toString()
            + ((replaces ? wasUrgent : isUrgent) ? "!" : "");
        return bus.send(call.createReply(number));
    }

private:
    void tell(const QString &event, const QVariantList &facts)
    {
        auto signal = QDBusMessage::createSignal("/org/freedesktop/Notifications", name, event);
        signal.setArguments(facts);
        bus_.send(signal);
    }

    // Serves both as the name on the bus and as the interface of the signals.
    static constexpr auto name = "org.freedesktop.Notifications";
    QDBusConnection bus_;
    QStringList capabilities_;
    QString product_;
    // Entries outlive the notification on the screen. A number that was never seen counts as not
    // urgent.
    QHash<uint, bool> urgent_;
};

} // namespace

TEST(NotificationsTest, TheSameIdReplacesAndTextsStayPlain)
{
    const TestWorld world;
    EmptyBus bus;
    BusNotifications notifications(bus.join());
    {
        // This server announces body-markup, so the body has to arrive escaped, while the title,
        // which is never markup, keeps its "&" and "<". The block ends the server's life and frees
        // its name.
        const Service service(bus.join(), {"body", "body-markup"});
        EXPECT_EQ(await(notifications.permission()), NotificationPermission::authorized);
        const auto first = notifications.show({"a", "First", "one"});
        const auto second = notifications.show({"b", "Other", "two"});
        await(notifications.show({"a", "R&D <3", "<img src='x'/> & more"}));
        // The values come in the order of their numbers: the third call took over number 1 from
        // "First", and "Other" kept number 2.
        EXPECT_EQ(service.onScreen.values(), QStringList({"R&D <3: &lt;img src='x'/&gt; &amp; more", "Other: two"}));
    }
    // The old number could be that of another program's notification now.
    Service successor(bus.join(), {"body"});
    // Number 1 is what "a" had on the former server. Had the client sent it again, "foreign" would
    // be overwritten; as a new one, "Again" gets number 2.
    successor.onScreen[1] = "foreign";
    await(notifications.show({"a", "Again", "a < b"}));
    EXPECT_EQ(successor.onScreen.values(), QStringList({"foreign", "Again: a < b"}));
    // "b" was never shown on this server, and withdrawing it must not take away anything that
    // belongs to others.
    for (const auto *id : {"a", "b"})
        await(notifications.withdraw(id));
    EXPECT_EQ(successor.onScreen.values(), QStringList{"foreign"});
}

TEST(NotificationsTest, OneThatHasExpiredComesAnewAndAClickOpensTheProgram)
{
    const TestWorld world;
    EmptyBus bus;
    BusNotifications notifications(bus.join());
    Service service(bus.join(), {"actions"});
    int clicks = 0;
    const auto clicked = observe<NotificationClicked>([&] { ++clicks; });

    await(notifications.show({"off", "VPN is off", "once"}));
    // After this signal the client has to forget number 1. A call that still replaced it would be
    // answered, yet nothing would appear on the screen.
    service.expire(1);
    await(notifications.show({"off", "VPN is off", "twice"}));
    EXPECT_EQ(service.onScreen.values(), QStringList({"VPN is off: twice"}));

    // The foreign click goes first. Signals from one sender arrive in order, so once the click on
    // 1 has counted, the one on 7 has already been passed over.
    service.click(7);
    service.click(1);
    EXPECT_TRUE(waitUntil([&] { return clicks > 0; }));
    EXPECT_EQ(clicks, 1) << "the other is another program's";
}

TEST(NotificationsTest, AnUrgentOneBecomesOrdinaryInTimeAndWithTheProgram)
{
    TestWorld world;
    EmptyBus bus;
    Service service(bus.join(), {"body"});
    // Held in an optional so that the test can destroy the client while the server goes on and
    // shows what is left behind.
    std::optional<BusNotifications> notifications(std::in_place, bus.join());
    const auto show = [&] {
        await(notifications->show({.id = "off", .title = "VPN is off", .body = "now", .isUrgent = true}));
    };
    // The change reaches the server by the bus after the clock has moved or the client has gone,
    // so it is waited for.
    const auto becomes = [&](const QStringList &expected) {
        return waitUntil([&] { return service.onScreen.values() == expected; });
    };
    show();
    EXPECT_EQ(service.onScreen.values(), QStringList{"VPN is off: now!"});
    world.advance(30s);
    EXPECT_TRUE(becomes({"VPN is off: now"}));

    // One replacing call after an ordinary one would show no "!" here, because the server draws
    // the urgency of the call before.
    show();
    EXPECT_EQ(service.onScreen.values(), QStringList{"VPN is off: now!"});
    notifications.reset();
    EXPECT_TRUE(becomes({"VPN is off: now"}));
}

TEST(NotificationsTest, WithoutAServiceNothingIsDenied)
{
    const TestWorld world;
    EmptyBus bus;
    // The first connection works but nobody owns the name on it; the second was never opened. Both
    // must give the same results.
    for (const auto &connection : {bus.join(), QDBusConnection("none")}) {
        BusNotifications notifications(connection);
        EXPECT_EQ(await(notifications.permission()), NotificationPermission::notDetermined);
        EXPECT_THROW(await(notifications.show({"a", "Title", "Body"})), std::runtime_error);
    }
}

TEST(NotificationsTest, AServiceThatHangsIsWaitedForOnce)
{
    TestWorld world;
    EmptyBus bus;
    BusNotifications notifications(bus.join());
    Service service(bus.join(), {"body"});
    service.hangs = true;
    EXPECT_EQ(await(notifications.permission()), NotificationPermission::notDetermined);
    // The server answers again, but the failure is remembered, so the result stays the same until
    // 30 seconds have passed on the test's clock.
    service.hangs = false;
    EXPECT_EQ(await(notifications.permission()), NotificationPermission::notDetermined);
    world.advance(30s);
    EXPECT_EQ(await(notifications.permission()), NotificationPermission::authorized);
}

TEST(NotificationsTest, ADesktopsSwitchCountsWhereThatDesktopShowsThem)
{
    const TestWorld world;
    const QTemporaryDir folder;
    Files::replace(folder.filePath("notifications.gschema.xml"), R"(<schemalist>
        <schema id="org.gnome.desktop.notifications.application">
            <key name="enable" type="b"><default>true</default></key>
        </schema>
        <schema id="org.cinnamon.desktop.notifications" path="/org/cinnamon/desktop/notifications/">
            <key name="display-notifications" type="b"><default>true</default></key>
        </schema></schemalist>)");
    // GLib reads schemas in their compiled form, and takes the folder and the backend from the
    // environment when it first needs them. All of this therefore precedes the first GnomeSetting
    // that is opened.
    ASSERT_EQ(QProcess::execute("glib-compile-schemas", {folder.path()}), 0);
    qputenv("GSETTINGS_SCHEMA_DIR", folder.path().toUtf8());
    qputenv("GSETTINGS_BACKEND", "memory");
    // The identifier becomes "org-example-vpn2" in the path below: letters turn small, and "_."
    // together give a single dash.
    Program::shared().brandIdentifier = "org.Example_.VPN2";
    // This schema has no path of its own, so the path names the program it is for. Cinnamon's has
    // a fixed one.
    const GnomeSetting gnomes{"org.gnome.desktop.notifications.application",
                              "/org/gnome/desktop/notifications/application/org-example-vpn2/", "enable"};
    const GnomeSetting cinnamons{"org.cinnamon.desktop.notifications", "/org/cinnamon/desktop/notifications/",
                                 "display-notifications"};

    EmptyBus bus;
    BusNotifications notifications(bus.join());
    // Each question gets a server of its own, which is gone on return, so the next product can
    // take the name.
    const auto permissionUnder = [&](const char *product) {
        const Service service(bus.join(), {}, product);
        return await(notifications.permission());
    };
    for (const auto &[desktop, setting] : {std::pair{"gnome-shell", gnomes}, {"cinnamon", cinnamons}}) {
        ASSERT_TRUE(setting.exists());
        EXPECT_EQ(permissionUnder(desktop), NotificationPermission::authorized);
        g_settings_set_boolean(setting.open().get(), setting.key, false);
        EXPECT_EQ(permissionUnder(desktop), NotificationPermission::denied);
        // The switch is still off here, but another product shows the notifications, so it doesn't
        // count.
        EXPECT_EQ(permissionUnder("other"), NotificationPermission::authorized);
        g_settings_reset(setting.open().get(), setting.key);
    }
}

TEST(NotificationsTest, PlasmasSwitchCountsWherePlasmaShowsThem)
{
    const TestWorld world;
    const QTemporaryDir folder;
    const auto restore = qScopeGuard([old = qgetenv("XDG_CONFIG_HOME")] { qputenv("XDG_CONFIG_HOME", old); });
    qputenv("XDG_CONFIG_HOME", folder.path().toUtf8());
    Program::shared().brandIdentifier = "org.example.vpn";
    EmptyBus bus;
    BusNotifications notifications(bus.join());
    const Service service(bus.join(), {}, "Plasma");
    const auto permissionWith = [&](const QByteArray &settings) {
        Files::replace(folder.filePath("plasmanotifyrc"), settings);
        return await(notifications.permission());
    };
    const QByteArray ours = "[Applications][org.example.vpn]\nSeen=true\n", off = "ShowPopups=false\n";
    // The same line counts by the group it stands in: under our identifier it denies, under
    // another program's it doesn't.
    EXPECT_EQ(permissionWith(ours + off), NotificationPermission::denied);
    EXPECT_EQ(permissionWith(ours + "\n[Applications][other]\n" + off), NotificationPermission::authorized);
}

TEST(NotificationsTest, TheSettingsOpenOnGnomeWhereTheirProgramIsInstalled)
{
    const TestWorld world;
    const QTemporaryDir folder;
    const auto restore = qScopeGuard([path = qgetenv("PATH"), desktop = qgetenv("XDG_CURRENT_DESKTOP")] {
        qputenv("PATH", path);
        qputenv("XDG_CURRENT_DESKTOP", desktop);
    });
    // With this folder as the whole search path, programs installed on the machine can't be found.
    qputenv("PATH", folder.path().toUtf8());
    qputenv("XDG_CURRENT_DESKTOP", "ubuntu:GNOME");
    BusNotifications notifications(QDBusConnection("none"));
    EXPECT_FALSE(notifications.canOpenSettings());

    const auto caller = folder.filePath("gapplication");
    for (const auto &program : {folder.filePath("gnome-control-center"), caller}) {
        // Each script writes its second and fourth argument beside itself. It gets by with the
        // shell's own echo, as PATH leads to no other programs.
        Files::replace(program, "#!/bin/sh\necho \"$2 $4\" > \"$0.asked\"\n");
        QFile::setPermissions(program, QFile::ReadOwner | QFile::ExeOwner);
    }
    EXPECT_TRUE(notifications.canOpenSettings());
    qputenv("XDG_CURRENT_DESKTOP", "KDE");
    EXPECT_FALSE(notifications.canOpenSettings());
    // The desktop is still KDE here, so opening goes ahead without asking canOpenSettings first.
    notifications.openSettings();
    EXPECT_TRUE(
        waitUntil([&] { return Files::read(caller + ".asked") == "org.gnome.Settings ('notifications', @av [])\n"; }));
}
