/*
 * Draws the status widget in its three sizes, connected, connecting, failed, signed out, for a
 * second brand and with long texts. signIn() stores the snapshot and adds the VPN configuration,
 * and connect() then names the node and raises the tunnel, so they are called in that order. The
 * window is created last and shows what they left behind.
 */
#include "Gallery/Look.h"
#include "Platform/process/Program.h"
#include "Platform/testing/TestVPN.h"
#include "Platform/texts/Texts.h"
#include "StatusWidget/views/WidgetWindow.h"
#include "TAVICore/tunnel/TunnelRecords.h"
#include "TAVIONE/shell/Interface.h"
#include "TAVIWidgetCore/lookup/GeoProvider.h"
#include "TAVIWidgetCore/snapshot/VPNWidgetSnapshot.h"
#include "TAVIWidgetCore/snapshot/WidgetLabels.h"

namespace {

const GeoResult home{
    .ipv4 = "84.132.17.206", .countryCode = "DE", .countryName = "Germany", .city = "Berlin", .isp = "ExampleNet"};
const GeoResult node{
    .ipv4 = "95.217.4.18", .countryCode = "FI", .countryName = "Finland", .city = "Helsinki", .isp = "TAVI"};

// Takes the place by value, so stamping it leaves the shared constants as they are. The place and
// the snapshot get the same moment of the world's clock. Without a place the snapshot is saved
// with an empty one.
void signIn(TestWorld &world, std::optional<GeoResult> geo, bool isConnected = false)
{
    GeoProvider::allow();
    const auto now = Clock::shared().date();
    if (geo)
        geo->fetchedAt = now;
    VPNWidgetSnapshot{.isVPNConnected = isConnected, .geo = geo, .fetchedAt = now}.save();
    world.vpn.add({.provider = "com.tavione.vpn.zuriru"});
}

void connect(TestWorld &world, const QString &location)
{
    // The group and both labels share the key "fi-hel", by which the name and flag belong to the
    // applied node. They are set before the tunnel rises.
    AppliedNode::setGroup("fi-hel");
    setLocationLabels({{"fi-hel", location}}, {{"fi-hel", "🇫🇮"}});
    world.vpn.raise();
}

void speakAsWished()
{
    // Runs after a test has set its own language, so a language wished for replaces that one; an
    // empty wish changes nothing.
    if (!wishes.language.isEmpty())
        setWidgetLanguageCode(wishes.language);
}

void lookAtAllSizes()
{
    speakAsWished();
    // One window changes its family from picture to picture, so the state prepared by the test is
    // the same in all three.
    WidgetWindow window(Interface::shared());
    for (const auto &[family, name] :
         {std::pair{WidgetWindow::Small, "small"}, {WidgetWindow::Medium, "medium"}, {WidgetWindow::Large, "large"}}) {
        window.setFamily(family);
        look(window, name);
    }
}

} // namespace

TEST(Widget, Connected)
{
    TestWorld world;
    signIn(world, node, true);
    connect(world, "Helsinki");
    lookAtAllSizes();
}

TEST(Widget, Connecting)
{
    TestWorld world;
    signIn(world, home);
    // Set before the start, which then stays pending, so the widget can be drawn while connecting.
    world.vpn.holdsStarts = true;
    world.vpn.raise();
    lookAtAllSizes();
}

TEST(Widget, WithoutAPlace)
{
    TestWorld world;
    signIn(world, std::nullopt);
    lookAtAllSizes();
}

TEST(Widget, Failed)
{
    TestWorld world;
    signIn(world, home);
    // The error has to be waiting before the click, because the click starts the VPN.
    world.vpn.failingStarts = {VPNError("ZuriruExt", 1, "No node")};
    speakAsWished();
    WidgetWindow window(Interface::shared());
    Hands hands(window);
    hands.click(localized("connect"));
    EXPECT_TRUE(hands.waitFor(localized("vpn_error_occurred")));
    look(window);
}

TEST(Widget, SignedOut)
{
    const TestWorld world;
    lookAtAllSizes();
}

TEST(Widget, SecondBrand)
{
    TestWorld world;
    Program::shared().settings["Code"] = "proxy";
    signIn(world, home);
    lookAtAllSizes();
}

TEST(Widget, LongAndRightToLeft)
{
    TestWorld world;
    setWidgetLanguageCode("ar");
    // Has only an IPv6 address and no country code, so the widget must cope with the longest
    // address and no short form of the country.
    signIn(world,
           GeoResult{.ipv6 = "2a01:4f9:c012:7d3e:91bc:44ff:fe02:a1b7",
                     .countryName = "United Kingdom of Great Britain and Northern Ireland",
                     .city = "Newcastle upon Tyne",
                     .isp = "The Very Long Telecommunications Company Limited"},
           true);
    connect(world, "Helsinki, for streaming and for large downloads at any time of day");
    lookAtAllSizes();
}
