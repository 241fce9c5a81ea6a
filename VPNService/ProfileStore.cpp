#include "VPNService/ProfileStore.h"

#include "Platform/files/Files.h"
#include "Platform/json/Json.h"
#include "Platform/log/Logger.h"

namespace {

VPNError failure(const QString &verb)
{
    return {VPNError::configurationReadWriteFailed, "The VPN profiles can't be " + verb};
}

QList<StoredProfile> read(const QString &path)
{
    if (!QFileInfo::exists(path))
        return {};
    const auto content = Files::read(path);
    if (!content)
        throw failure("read");
    if (const auto profiles = tryDecode<QList<StoredProfile>>(*content))
        return *profiles;
    // Refusing for ever would leave the person no way to connect again.
    Logger("VPNService").error("%s is damaged; the next profile replaces it", path);
    return {};
}

} // namespace

QString ProfileStore::path()
{
    const auto folder = Files::shared().container(VPNBus::name());
    if (!folder)
        throw failure("reached");
    return *folder + "/profiles.json";
}

const QList<StoredProfile> &ProfileStore::all()
{
    if (!profiles_)
        profiles_ = read(path());
    return *profiles_;
}

std::optional<StoredProfile> ProfileStore::find(const QString &id)
{
    const auto &profiles = all();
    const auto found = std::ranges::find(profiles, id, &StoredProfile::id);
    return found == profiles.end() ? std::nullopt : std::optional(*found);
}

void ProfileStore::put(const StoredProfile &profile)
{
    auto profiles = all();
    if (const auto found = std::ranges::find(profiles, profile.id, &StoredProfile::id); found != profiles.end())
        *found = profile;
    else
        profiles << profile;
    write(profiles);
}

void ProfileStore::remove(const QString &id)
{
    auto profiles = all();
    profiles.removeIf([&](const StoredProfile &profile) { return profile.id == id; });
    write(profiles);
}

void ProfileStore::write(const QList<StoredProfile> &profiles)
{
    if (!Files::replace(path(), encode(profiles)))
        throw failure("written");
    profiles_ = profiles;
}
