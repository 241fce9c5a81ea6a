#include "Platform/blockers/GnomeWebBlockers.h"

#include <gio/gio.h>

namespace {

struct Setting {
    const char *schema, *path, *key;

    /// To be asked first: GSettings ends the program over a schema or key that it doesn't know.
    bool exists() const
    {
        auto *source = g_settings_schema_source_get_default();
        g_autoptr(GSettingsSchema) found = source ? g_settings_schema_source_lookup(source, schema, true) : nullptr;
        return found && g_settings_schema_has_key(found, key);
    }
    auto open() const
    {
        return std::unique_ptr<GSettings, void (*)(void *)>(g_settings_new_with_path(schema, path), g_object_unref);
    }
};

constexpr Setting lists{"org.gnome.Epiphany", "/org/gnome/epiphany/", "content-filters"};
constexpr Setting blocking{"org.gnome.Epiphany.web", "/org/gnome/epiphany/web/", "enable-adblock"};

} // namespace

bool GnomeWebBlockers::isSupported() const
{
    return lists.exists() && blocking.exists();
}

QStringList GnomeWebBlockers::filters() const
{
    g_auto(GStrv) values = g_settings_get_strv(lists.open().get(), lists.key);
    QStringList addresses;
    for (auto *value = values; *value; ++value)
        addresses << QString::fromUtf8(*value);
    return addresses;
}

bool GnomeWebBlockers::setFilters(const QStringList &addresses)
{
    g_autoptr(GStrvBuilder) builder = g_strv_builder_new();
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
