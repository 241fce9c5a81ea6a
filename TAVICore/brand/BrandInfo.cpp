#include "TAVICore/brand/BrandInfo.h"

#include "Platform/http/Request.h"

QString BrandInfo::apiHost()
{
    return QUrl(apiBaseURL()).host();
}

void BrandInfo::stampAppBundle(Request &request)
{
    if (!appBundleID().isEmpty())
        request.headers.set("X-App-Bundle", appBundleID());
}
