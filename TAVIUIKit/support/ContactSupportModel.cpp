#include "TAVIUIKit/support/ContactSupportModel.h"

#include "Platform/process/Program.h"
#include "TAVICore/credentials/KeychainHelper.h"

QString ContactSupportModel::information()
{
    const auto user = KeychainHelper::shared().getUserInfo();
    return QString("App: %1 (%2)\nDevice: PC, Linux\nUser: %3")
        .arg(Program::shared().version, Program::shared().build, user ? QString::number(user->id) : "—");
}
