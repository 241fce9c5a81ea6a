/*
 * Reads and writes the filter addresses and the blocking switch of GNOME Web through GSettings.
 * Each call opens its setting anew and keeps nothing, so changes made elsewhere are seen.
 */
#include "Platform/blockers/GnomeWebBlockers.h"

#include "Platform/desktop/GnomeSetting.h"

static constexpr GnomeSetting lists{"org.gnome.Epiphany", "/org/gnome/epiphany/", "content-filters"};
static constexpr GnomeSetting blocking{"org.gnome.Epiphany.web", "/org/gnome/epiphany/web/", "enable-adblock"};

bool GnomeWebBlockers::isSupported() const
{
    // Both are needed: the list alone would have no effect without the switch.
    return lists.exists() && blocking.exists();
}

QStringList GnomeWebBlockers::filters() const
{
    g_auto(GStrv) values = g_settings_get_strv(lists.open().get(), lists.key);
    QStringList addresses;
    // The array ends with a null pointer, so an empty list gives no addresses.
    for (auto *value = values; *value; ++value)
        addresses << QString::fromUtf8(*value);
    return addresses;
}

bool GnomeWebBlockers::setFilters(const QStringList &addresses)
{
    g_autoptr(GStrvBuilder) builder = g_strv_builder_new();
    // The builder copies each string, so the temporary UTF-8 text may end with the statement.
    for (const auto &address : addresses)
        g_strv_builder_add(builder, qUtf8Printable(address));
    g_auto(GStrv) values = g_strv_builder_end(builder);
    return g_settings_set_strv(lists.open().get(), lists.key, values);
}

bool GnomeWebBlockers::isBlocking() const
{
    return g_settings_get_boolean(blocking.open().get(), blocking.key);
}

bool GnomeWebBlockers::startBlocking()
{
    return g_settings_set_boolean(blocking.open().get(), blocking.key, true);
}
