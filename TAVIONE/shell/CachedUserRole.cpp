/*
 * Passes the role on to UserRoleCache and answers from what is stored there.
 */
#include "TAVIONE/shell/CachedUserRole.h"

#include "TAVICore/account/AccountCaches.h"
#include "TAVICore/account/UserProfile.h"

void CachedUserRole::store(const std::optional<QString> &role)
{
    UserRoleCache::update({.role = role});
}

bool CachedUserRole::isAdmin()
{
    return UserRoleCache::isAdmin();
}

bool CachedUserRole::hasDebugAccess()
{
    // Case does not matter, so "Tester" counts as "tester". A missing role becomes an empty
    // string, which is not in the list.
    return QStringList{"admin", "partner", "tester"}.contains(UserRoleCache::currentRole().value_or("").toLower());
}
