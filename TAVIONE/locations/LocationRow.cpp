/*
 * Turns a location as the service describes it into the row that the picker shows.
 * LocationRow::of() gathers the badges and takes the status and its warning from statusLine(),
 * which goes through the causes in a fixed order and returns at the first that applies. For the
 * status, the service's words are used only in the person's language; otherwise a localized text
 * stands in.
 */
#include "TAVIONE/locations/LocationRow.h"

#include "Platform/texts/Texts.h"
#include "TAVICore/language/LocalizationManager.h"
#include "TAVIONE/connection/location/ContinentGroup.h"
#include "TAVIONE/connection/location/LocationSwitchCoordinator.h"

namespace {

using Text = std::optional<QString>;

const QString countryBlocked = "country_blocked";

struct StatusLine {
    QString text;
    bool warns = true;
};

Text entry(const std::optional<QMap<QString, QString>> &map, const QString &key)
{
    // A missing map and a missing key both give no text, which differs from an entry that is there
    // but empty.
    return map && map->contains(key) ? Text(map->value(key)) : Text();
}

/// The service's words, if the person reads their language.
Text spoken(const Text &text, const Text &language)
{
    // Without a language, or with an empty text, there is no result either, so that callers fall
    // back on their own wording.
    const auto ours = languagePrefix(LocalizationManager::shared().currentLanguageCode());
    return text != "" && language && languagePrefix(*language) == ours ? text : Text();
}

const char *keyOf(const QString &reason)
{
    static const QHash<QString, const char *> keys{
        {"app_version_too_old", textKey("vpn_location_update_required")},
        {"assigned_by_system", textKey("vpn_location_assigned_by_system")},
        {"maintenance", textKey("vpn_location_maintenance")},
        {"disabled", textKey("vpn_location_disabled")},
        {"overload", textKey("vpn_location_overloaded")},
        {"overloaded", textKey("vpn_location_overloaded")},
        {"blocked_in_region", textKey("vpn_location_country_blocked")},
        {"temporarily_unavailable", textKey("vpn_location_temporarily_unavailable")},
        {"full", textKey("vpn_location_full")},
    };
    // A reason that isn't listed, the empty one included, reads as plainly unavailable.
    return keys.value(reason, textKey("vpn_location_unavailable"));
}

bool isBlocked(const VPNLocation &location)
{
    return location.badges && location.badges->contains(countryBlocked);
}

StatusLine statusLine(const VPNLocation &location)
{
    if (isBlocked(location)) {
        // The language given for this badge goes before the one given for all badge texts.
        const auto language = entry(location.badgeTextLangs, countryBlocked);
        const auto text =
            spoken(entry(location.badgeTexts, countryBlocked), language ? language : location.badgeTextsLang);
        return {text.value_or(localized("vpn_location_country_blocked")), false};
    }
    // A missing state counts as available. Another state without usable words and outside the
    // three below falls through, so that the selectability decides: "maintenance" with the reason
    // "full" then reads as full.
    if (const auto state = location.state.value_or("available"); state != "available") {
        if (const auto text = spoken(location.stateText, location.stateTextLang))
            return {*text};
        if (state == "temporarily_unavailable" || state == "full" || state == "disabled")
            return {localized(keyOf(state))};
    }
    // This asks whether isSelectable has a value, not whether it is true. Only when the service
    // left it out do isActive and isHealthy decide.
    if (!location.isSelectable && !(location.isActive && location.isHealthy))
        return {localized("vpn_location_maintenance")};
    // Holds for true and for no value, so from here on the service has said false.
    if (location.isSelectable != false)
        return {{}, false};
    const auto reason = location.unselectableReason.value_or("");
    return {spoken(location.unselectableText, location.unselectableTextLang).value_or(localized(keyOf(reason))),
            reason != "assigned_by_system" && reason != "blocked_in_region"};
}

} // namespace

LocationRow LocationRow::of(const VPNLocation &location)
{
    QStringList badges;
    for (const auto &badge : location.badges.value_or(QStringList())) {
        // The blocked badge is left out because the row shows it as its status; a badge without a
        // text isn't shown at all.
        if (const auto text = entry(location.badgeTexts, badge); badge != countryBlocked && text && !text->isEmpty())
            badges << *text;
    }
    const auto [status, warns] = statusLine(location);
    // A reason dims the row even when isSelectable is true. The state alone doesn't dim it, though
    // it may set the status.
    return {.group = location.group,
            .flag = flagOrGlobe(location.flag),
            .name = location.displayName(),
            .badges = badges,
            .isBlocked = ::isBlocked(location),
            .status = status,
            .warns = warns,
            .isUnavailable = !location.unselectableReason.value_or("").isEmpty()
                || !location.isSelectable.value_or(location.isActive && location.isHealthy)};
}

QString flagOrGlobe(const std::optional<QString> &flag)
{
    return flag && !flag->isEmpty() ? *flag : "🌐";
}

QString locationSwitchText()
{
    // Any phase but checking reads as in progress, idle too, so ask isSwitching() first.
    return LocationSwitchCoordinator::shared().phase() == LocationSwitchCoordinator::Phase::checking
        ? localized("location_switch_checking")
        : localized("location_switch_in_progress");
}
