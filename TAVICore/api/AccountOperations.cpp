#include "TAVICore/account/Devices.h"
#include "TAVICore/account/UserProfile.h"
#include "TAVICore/api/Endpoints.h"

Task<APIUserProfile> APIClient::updateProfile(UpdateProfileRequest profile)
{
    return put<APIUserProfile>("/user/profile", profile);
}

Task<UserDevicesResponse> APIClient::fetchUserDevices()
{
    return get<UserDevicesResponse>("/user/devices");
}
