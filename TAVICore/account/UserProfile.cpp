/*
 * Lists the JSON fields of the profile and of its update, and decides which address may be shown.
 * Either sign is enough to hold an address back: the service's flag or an ending from the brand's
 * list.
 */
#include "TAVICore/account/UserProfile.h"

#include "Platform/json/Json.h"
#include "TAVICore/brand/BrandConfig.h"

JSON_FIELDS(APIUserProfile, id, email, emailIsPlaceholder, name, avatar, createdAt, registrationType, hasGoogle,
            hasApple, hasTelegram, hasEmailAuth, googleEmail, appleEmail, appleEmailHidden, emailUpdated,
            emailRejectedReason, telegramUsername, telegramName, role, picture, deviceId)
JSON_FIELDS(UpdateProfileRequest, name, email)

bool APIUserProfile::isDeviceAccount() const
{
    // A flag missing from the reply counts as false.
    return !hasApple.value_or(false) && !hasGoogle.value_or(false) && !hasTelegram.value_or(false)
        && !hasEmailAuth.value_or(false);
}

std::optional<QString> APIUserProfile::displayEmail() const
{
    return PlaceholderEmail::display(email, emailIsPlaceholder);
}

bool PlaceholderEmail::isPlaceholder(const std::optional<QString> &email)
{
    // Only the address is lowered here, so the suffixes must be in lower case to match.
    const QString address = email.value_or("").toLower();
    const auto &suffixes = BrandConfig::current().placeholderEmailSuffixes;
    return std::ranges::any_of(suffixes, [&](const QString &suffix) { return address.endsWith(suffix); });
}

std::optional<QString> PlaceholderEmail::display(const std::optional<QString> &email,
                                                 const std::optional<bool> &isPlaceholder)
{
    // A missing flag doesn't clear an address; its ending is still tested.
    const bool isShown =
        email && !email->isEmpty() && !isPlaceholder.value_or(false) && !PlaceholderEmail::isPlaceholder(email);
    return isShown ? email : std::nullopt;
}
