#include "TAVICore/tunnel/SelectedEntry.h"

#include "Platform/defaults/Defaults.h"
#include "TAVICore/brand/AppGroup.h"

std::optional<SelectedEntry> SelectedEntry::Keys::read() const
{
    const auto &suite = AppGroup::defaults();
    const auto stored = suite.get<QString>(address);
    if (!stored)
        return std::nullopt;
    return SelectedEntry{*stored, suite.get<qint64>(pingMs), suite.get<QString>(name), suite.get<QString>(by, "core")};
}

void SelectedEntry::Keys::write(const std::optional<SelectedEntry> &entry) const
{
    auto &suite = AppGroup::defaults();
    if (!entry)
        return suite.removeAll({address, by, pingMs, name});
    suite.transaction([&] {
        suite.set(address, entry->address);
        suite.set(by, entry->by);
        suite.set(pingMs, entry->pingMs);
        suite.set(name, entry->name);
    });
}
