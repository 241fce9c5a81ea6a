/*
 * Keeps the list of the account's devices, fills it from the service, and takes devices off it.
 * Loads and removals run as coroutines that change the stored list, the removals in progress and
 * the error texts; show() then rebuilds the rows from these and tells the screen. An account epoch
 * taken before a request, and a running number for loads, keep late replies from being stored.
 */
#include "TAVIONE/devices/DeviceListModel.h"

#include "Platform/texts/Texts.h"
#include "Platform/values/Messages.h"
#include "TAVICore/account/AccountCaches.h"
#include "TAVICore/account/AccountEpoch.h"
#include "TAVICore/account/DevicesAPI.h"
#include "TAVICore/api/APIError.h"
#include "TAVICore/api/UserFacingError.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVIONE/devices/DeviceRow.h"

static QList<APIDeviceInfo> without(QList<APIDeviceInfo> devices, const QString &id)
{
    devices.removeIf([&id](const APIDeviceInfo &device) { return device.id == id; });
    return devices;
}

// This touches no member of the model, so it can finish without it. The cache is loaded afresh
// after the wait, as it may have changed meanwhile.
static Task<> removeDevice(QString id)
{
    const AccountEpoch asked;
    co_await api::removeDevice(id);
    if (asked.isCurrent())
        UserDevicesCache::save(without(UserDevicesCache::load(), id));
}

DeviceListModel::DeviceListModel() : devices_(UserDevicesCache::load())
{
    ownRow_ = observe<CurrentDeviceRow::WasSaved>([this] { show(); });
    language_ = Texts::shared().language.observe([this](const QString &) { show(); }, Published<QString>::SkipFirst);
    show();
}

void DeviceListModel::forgetErrors()
{
    loadError_ = actionError_ = QString();
    Q_EMIT changed();
}

void DeviceListModel::load()
{
    isLoading_ = true;
    tasks_.start(loadDevices());
    Q_EMIT changed();
}

Task<> DeviceListModel::loadDevices()
{
    const AccountEpoch asked;
    // If load 2 starts while load 1 waits, loads_ is 2, so the reply to load 1 is dropped and
    // doesn't end the loading state.
    const int number = ++loads_;
    try {
        const auto reply = co_await api::fetchUserDevices();
        if (!reply.success)
            throw APIError(APIError::InvalidResponse);
        if (asked.isCurrent() && number == loads_) {
            devices_ = reply.devices;
            UserDevicesCache::save(devices_);
            loadError_.clear();
        }
    } catch (const std::exception &) {
        AppLogger::app.error("%s to load devices: %@", inLimitSheet_ ? "Device limit sheet: failed" : "Failed",
                             std::current_exception());
        if (asked.isCurrent() && number == loads_)
            loadError_ = UserFacingError::message();
    }
    // The account isn't asked about here: a switch must not leave the list loading for good.
    if (number == loads_)
        isLoading_ = false;
    show();
}

void DeviceListModel::remove(const QString &id)
{
    if (removing_.contains(id))
        return;
    removing_ << id;
    actionError_.clear();
    tasks_.start(awaitRemoval(id, start(removeDevice(id))));
    show();
}

Task<> DeviceListModel::awaitRemoval(QString id, Task<> removal)
{
    try {
        co_await removal;
        Q_EMIT removed();
        // A load already under way may still list the device; a new one outdates it.
        if (inLimitSheet_ || isLoading_)
            co_await loadDevices();
        // This also covers a reload that failed or still lists the device.
        devices_ = without(devices_, id);
    } catch (const std::exception &) {
        AppLogger::app.error("%s to remove device: %@", inLimitSheet_ ? "Device limit sheet: failed" : "Failed",
                             std::current_exception());
        actionError_ = UserFacingError::message();
        Q_EMIT removalFailed();
    }
    removing_.remove(id);
    show();
}

void DeviceListModel::show()
{
    QList<RowList::Row> rows;
    // A row's id must be its own, whatever the service sends.
    QHash<QString, int> seen;
    for (const auto &device : std::as_const(devices_)) {
        // Two devices with the id "a" become "0 a" and "1 a".
        rows << RowList::Row{QString::number(seen[device.id]++) + ' ' + device.id,
                             QVariant::fromValue(DeviceRow::of(device, removing_.contains(device.id)))};
    }
    rows_.set(rows);
    Q_EMIT changed();
}
