/*
 * Derives the service's host and origin from the brand's configuration and marks requests with the
 * bundle ID, if there is one.
 */
#include "TAVICore/brand/BrandInfo.h"

#include "Platform/http/Request.h"

QString BrandInfo::apiHost()
{
    return hostOf(apiBaseURL());
}

QString BrandInfo::apiOrigin()
{
    const auto &own = BrandConfig::current().apiOrigin;
    return own.isEmpty() ? "https://" + apiHost() : own;
}

void BrandInfo::stampAppBundle(Request &request)
{
    if (!appBundleID().isEmpty())
        request.headers.set("X-App-Bundle", appBundleID());
}
