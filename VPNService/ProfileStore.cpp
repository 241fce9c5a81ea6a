#include "VPNService/ProfileStore.h"

#include "Platform/files/Files.h"
#include "Platform/json/Json.h"
#include "Platform/log/Logger.h"

namespace {

VPNError failure(const QString &verb)
{
    return {VPNError::storageFailed, "The VPN profiles can't be " + verb};
}

std::optional<QString> pathIfAny()
{
    const auto folder = Files::shared().container(VPNBus::name());
    return folder ? std::optional(*folder + "/profiles.json") : std::nullopt;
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

bool isPartOf(const QMap<QString, QString> &part, QMap<QString, QString> whole)
{
    whole.removeIf([&](auto entry) { return !part.contains(entry.key()); });
    return whole == part;
}

} // namespace

QString ProfileStore::path()
{
    if (const auto file = pathIfAny())
        return *file;
    throw failure("reached");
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
    if (write(profiles))
        return;
    // An erasure still fails: what it should have removed, perhaps a password, stays in the file for now.
    const auto before = find(profile.id);
    keepWhatIsTakenBack(profile);
    if (profiles != all() || before->settings.configuration != profile.settings.configuration)
        throw failure("written");
}

void ProfileStore::remove(const QString &id)
{
    auto profiles = all();
    profiles.removeIf([&](const StoredProfile &profile) { return profile.id == id; });
    if (!write(profiles) && profiles != all())
        throw failure("written");
}

void ProfileStore::catchUp()
{
    if (retry_)
        write(all());
}

bool ProfileStore::write(const QList<StoredProfile> &profiles)
{
    if (profiles == all() && !retry_)
        return true;
    if (const auto file = pathIfAny(); !file || !Files::replace(*file, encode(profiles)))
        return false;
    profiles_ = profiles;
    retry_.reset();
    return true;
}

void ProfileStore::keepWhatIsTakenBack(const StoredProfile &wanted)
{
    const auto kept = std::ranges::find(*profiles_, wanted.id, &StoredProfile::id);
    if (kept == profiles_->end())
        return;
    const auto before = kept->settings;
    kept->settings.isEnabled &= wanted.settings.isEnabled;
    kept->settings.isOnDemandEnabled &= wanted.settings.isOnDemandEnabled;
    if (isPartOf(wanted.settings.configuration, before.configuration))
        kept->settings.configuration = wanted.settings.configuration;
    if (kept->settings == before)
        return;
    Logger("VPNService").error("A switch-off or an erasure can't be written; it holds in memory until it can");
    retry_ = Clock::shared().every(retryPeriod, [this] { catchUp(); });
}
