/*
 * Switches rule lists on and off in the browser and tells it of new content. A changed file leads
 * to a copy with a new name, the browser's list of addresses is exchanged, and the outdated copies
 * are removed last. Reading, copying and removing files happen in the background, while the
 * browser's settings are handled by the virtual methods of the subclass.
 */
#include "Platform/blockers/ContentBlockers.h"

#include "Platform/blockers/GnomeWebBlockers.h"
#include "Platform/files/Files.h"
#include "Platform/tasks/Background.h"
#include "Platform/world/World.h"

// The browser reads an address again only after a day. So it is given a copy that is named after its content:
// "ads.json" becomes "ads.json.HASH.json".

namespace {

bool isCopy(const QString &path, const QString &file)
{
    // The dot keeps the source file itself out: "ads.json" does not start with "ads.json.".
    return path.startsWith(file + '.') && path.endsWith(".json");
}

bool namesCopy(const QString &address, const QString &file)
{
    // An address that is no local file gives an empty path here, so lists from the web never
    // match.
    return isCopy(QUrl(address).toLocalFile(), file);
}

std::optional<QString> makeCopy(const QString &file)
{
    const auto rules = Files::read(file);
    if (!rules)
        return std::nullopt;
    // Equal content gives an equal name, so an existing copy needs no second writing.
    const auto hash = QCryptographicHash::hash(*rules, QCryptographicHash::Sha1).toHex().left(16);
    const QString copy = file + '.' + QLatin1StringView(hash) + ".json";
    return QFile::exists(copy) || Files::replace(copy, *rules) ? std::optional(copy) : std::nullopt;
}

void removeCopies(const QString &file, const std::optional<QString> &except)
{
    const auto folder = QFileInfo(file).path();
    for (const auto &name : Files::list(folder)) {
        // Without an exception each copy differs from it, so all of them go.
        if (const QString path = folder + '/' + name; isCopy(path, file) && path != except)
            Files::remove(path);
    }
}

} // namespace

ContentBlockers &ContentBlockers::shared()
{
    return World::shared<ContentBlockers, GnomeWebBlockers>();
}

bool ContentBlockers::isEnabled(const QString &file) const
{
    return isListed(file) && isBlocking();
}

Task<bool> ContentBlockers::setEnabled(QString file, bool isOn)
{
    if (!isSupported())
        co_return false;
    if (!isOn)
        co_return co_await replaceListed(file, std::nullopt);
    // Blocking is switched on only once the list is in place. Switching a list off leaves blocking
    // as it is, since other lists may need it.
    co_return co_await list(file) && (isBlocking() || startBlocking());
}

Task<bool> ContentBlockers::reload(QString file)
{
    if (!isListed(file))
        co_return true;
    co_return co_await list(file);
}

bool ContentBlockers::isListed(const QString &file) const
{
    return isSupported()
        && std::ranges::any_of(filters(), [&](const QString &address) { return namesCopy(address, file); });
}

Task<bool> ContentBlockers::list(QString file)
{
    const auto copy = co_await runInBackground([file] { return makeCopy(file); });
    if (!copy)
        co_return false;
    co_return co_await replaceListed(file, copy);
}

Task<bool> ContentBlockers::replaceListed(QString file, std::optional<QString> copy)
{
    const auto before = filters();
    auto addresses = before;
    addresses.removeIf([&](const QString &address) { return namesCopy(address, file); });
    if (copy)
        addresses << QUrl::fromLocalFile(*copy).toString(QUrl::FullyEncoded);
    // The copy is appended at the end, so an unchanged list can turn [A, B] into [B, A]. Order
    // doesn't count, and the browser's setting is then left alone.
    const bool isSame = std::ranges::is_permutation(addresses, before);
    if (!isSame && !setFilters(addresses))
        co_return false;
    // Comes after the new addresses are set, so the browser isn't left with an address whose file
    // is gone. If setting them failed, the old copies stay.
    co_await runInBackground([file, copy] { removeCopies(file, copy); });
    co_return true;
}
