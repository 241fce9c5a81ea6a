#pragma once

#include "Platform/tasks/Task.h"
#include "TAVICore/account/Devices.h"

/// What the service is told of how the application is found and used.
namespace api {

Task<> reportAppLaunched(QString deviceId);
Task<AcquisitionResponse> sendAcquisitionServerSide(QString rawToken, QString deviceId);
/// Neither throws APIError. A stage is reported once in a process's life.
Task<> reportOnboardingStage(QString stage);
Task<> reportTransitionEvent(QString event, QString stage);

} // namespace api
