#pragma once

#include <gio/gio.h>

/// One key of the settings that GNOME and its programs keep in GSettings.
struct GnomeSetting {
    const char *schema, *path, *key;

    /// Ask this first: GSettings ends the program over a schema or key that it doesn't know.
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
