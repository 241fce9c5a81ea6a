/*
 * Sets up the sign-in through a browser from the program's settings, and leaves a provider empty
 * when it has no client ID.
 */
#include "TAVICore/account/IdentityProviders.h"

#include "Platform/identity/BrowserSignIn.h"
#include "Platform/process/Program.h"
#include "Platform/texts/Texts.h"
#include "Platform/world/World.h"

static QString setting(const char *key)
{
    return std::as_const(Program::shared().settings)[key].toString();
}

static QString secureURL(const char *key, const QString &otherwise)
{
    return setting(key).startsWith("https://") ? setting(key) : otherwise;
}

IdentityProviders &IdentityProviders::shared()
{
    return World::shared<IdentityProviders>();
}

IdentityProviders::IdentityProviders()
{
    if (setting("GoogleClientID").isEmpty())
        return;
    // Captures nothing: the settings are read anew at each sign-in, and only the presence of the
    // client ID is decided at construction.
    google = [] {
        return idTokenFromBrowser(
            {.authorizationURL = secureURL("GoogleAuthorizationURL", "https://accounts.google.com/o/oauth2/v2/auth"),
             .tokenURL = secureURL("GoogleTokenURL", "https://oauth2.googleapis.com/token"),
             .clientId = setting("GoogleClientID"),
             .clientSecret = setting("GoogleClientSecret"),
             .farewell = localized("auth_browser_farewell")});
    };
}
