/*
 * Keeps what is known of the account's ways to sign in as flags in Defaults, one for each way and
 * one that says whether anything was learned at all. The writers pass through update(), which
 * skips ways that the profile leaves without a value, so "not told" never overwrites an earlier
 * answer. knowledge() combines the flags into one of three states.
 */
#include "TAVICore/credentials/AuthIdentityCache.h"

#include "Platform/defaults/Defaults.h"
#include "TAVICore/account/AccountCaches.h"
#include "TAVICore/account/SignIn.h"

static constexpr auto googleKey = "tavi.cached_has_google";
static constexpr auto appleKey = "tavi.cached_has_apple";
static constexpr auto emailKey = "tavi.cached_has_email_auth";
static constexpr auto answeredKey = "tavi.identity_answered";

// One linked way outweighs the answered flag. That flag only tells "asked, and there is none" from
// "never told".
AuthIdentityCache::IdentityKnowledge AuthIdentityCache::knowledge()
{
    if (hasLinkedIdentity())
        return IdentityKnowledge::linked;
    return Defaults::standard().get(answeredKey, false) ? IdentityKnowledge::deviceOnly : IdentityKnowledge::unknown;
}

bool AuthIdentityCache::linkedApple()
{
    return Defaults::standard().get(appleKey, false);
}

bool AuthIdentityCache::linkedGoogle()
{
    return Defaults::standard().get(googleKey, false);
}

bool AuthIdentityCache::linkedEmail()
{
    return Defaults::standard().get(emailKey, false);
}

void AuthIdentityCache::markLinked(bool google, bool apple, bool email)
{
    // False becomes "not told", so update() leaves that flag alone: markLinked(true, false, false)
    // writes only the Google flag and the answered one.
    const auto known = [](bool linked) { return linked ? std::optional(true) : std::nullopt; };
    update({.hasGoogle = known(google), .hasApple = known(apple), .hasEmailAuth = known(email)});
    if (auto profile = UserProfileCache::load()) {
        for (const auto &[isNew, linked] :
             {std::pair(google, &profile->hasGoogle), {apple, &profile->hasApple}, {email, &profile->hasEmailAuth}}) {
            if (isNew)
                *linked = true;
        }
        UserProfileCache::save(*profile);
    }
}

void AuthIdentityCache::markDeviceOnly()
{
    // These are explicit false values, which do overwrite, so knowledge() gives deviceOnly
    // afterwards.
    update({.hasGoogle = false, .hasApple = false, .hasEmailAuth = false});
}

void AuthIdentityCache::update(const APIUserProfile &profile)
{
    auto &defaults = Defaults::standard();
    for (const auto &[key, linked] :
         {std::pair(googleKey, profile.hasGoogle), {appleKey, profile.hasApple}, {emailKey, profile.hasEmailAuth}}) {
        if (linked)
            defaults.set(key, *linked);
    }
    defaults.set(answeredKey, true);
}

void AuthIdentityCache::record(const AuthResponse &deviceAuth)
{
    const auto &user = deviceAuth.user;
    // Tests whether the reply mentions a way at all, even as false. If it mentions none, only a
    // new account counts as device-only; otherwise the earlier knowledge stays.
    if (user && (user->hasGoogle || user->hasApple || user->hasEmailAuth))
        update(*user);
    else if (deviceAuth.isNewUser.value_or(false))
        markDeviceOnly();
}

void AuthIdentityCache::clear()
{
    for (const auto *key : {googleKey, appleKey, emailKey, answeredKey})
        Defaults::standard().remove(key);
}
