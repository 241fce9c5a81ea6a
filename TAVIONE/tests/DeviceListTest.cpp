#include "TAVICore/account/AccountCaches.h"
#include "TAVICore/account/DevicesAPI.h"
#include "TAVICore/testing/ServiceTest.h"
#include "TAVIONE/devices/DeviceListModel.h"
#include "TAVIONE/devices/DeviceRow.h"
#include "TAVIONE/tests/ConnectionTest.h"

namespace {

class DeviceListTest : public ConnectionTest {
protected:
    DeviceListTest() { UserDevicesCache::save({{.id = "gone"}, {.id = own}, {.id = own}}); }

    const QString own = await(api::fetchUserDevices()).devices.value(0).id;

    static QString error(const DeviceListModel &list, const char *name) { return list.property(name).toString(); }
};

} // namespace

TEST(DeviceRowTest, TellsKindAndTime)
{
    const TestWorld world;
    CurrentDeviceRow::save(7);
    const auto hourAgo = world.clock.date().addSecs(-3601);
    const auto row =
        DeviceRow::of({.id = "7", .type = "iPhone", .lastActive = hourAgo.toString(Qt::ISODateWithMs)}, false);
    EXPECT_EQ(row.symbol, "iphone");
    EXPECT_EQ(row.lastSeen, "1 hour ago");
    EXPECT_TRUE(row.isCurrent);

    const auto odd = DeviceRow::of({.id = "70", .type = "ipad", .lastActive = "2026-01-05", .platform = ""}, false);
    EXPECT_EQ(odd.symbol, "desktopcomputer");
    EXPECT_EQ(odd.lastSeen, "2026-01-05");
    EXPECT_FALSE(odd.isCurrent);
}

TEST_F(DeviceListTest, AFailedLoadLeavesWhatWasKnown)
{
    service.troubles = {{.path = "/user/devices", .status = 400}};
    DeviceListModel list;
    list.load();
    ASSERT_TRUE(passUntil([&] { return !list.isLoading(); }));
    EXPECT_EQ(list.count(), 3);
    EXPECT_NE(error(list, "loadError"), "");

    service.troubles.clear();
    list.load();
    ASSERT_TRUE(passUntil([&] { return !list.isLoading(); }));
    EXPECT_EQ(list.count(), 1);
    EXPECT_EQ(UserDevicesCache::load().size(), 1);
}

TEST_F(DeviceListTest, ThisDeviceIsKnownAlsoWhenItsRegistrationAnswersLast)
{
    DeviceListModel list;
    const auto isCurrent = [&] { return list.rows()->index(1).data(Qt::UserRole).value<DeviceRow>().isCurrent; };
    EXPECT_FALSE(isCurrent());
    CurrentDeviceRow::save(own.toLongLong());
    EXPECT_TRUE(passUntil(isCurrent, 1s));
}

TEST_F(DeviceListTest, SeveralRemovalsEndEachByItself)
{
    service.troubles = {{.path = "/user/devices/gone", .delay = 3, .status = 400}};
    DeviceListModel list;
    list.remove("gone");
    list.remove(own);
    ASSERT_TRUE(passUntil([&] { return list.count() == 1; }));
    EXPECT_TRUE(list.isRemoving());
    EXPECT_EQ(UserDevicesCache::load().size(), 1);
    ASSERT_TRUE(passUntil([&] { return !list.isRemoving(); }));
    EXPECT_EQ(list.count(), 1);
    EXPECT_NE(error(list, "actionError"), "");
}

TEST_F(ServiceTest, ADeviceListWithoutSuccessIsAFailedLoad)
{
    api.saveAuthToken("token");
    UserDevicesCache::save({{.id = "known"}});
    service.answer = [](const Request &) { return TestAnswer{.body = R"({"success":false,"devices":[]})"}; };
    DeviceListModel list;
    list.load();
    waitUntil([&] { return !list.isLoading(); });
    EXPECT_EQ(service.requests.size(), 1);
    EXPECT_EQ(list.count(), 1);
    EXPECT_NE(list.property("loadError").toString(), "");
}
