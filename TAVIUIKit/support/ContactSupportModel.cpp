#include "TAVIUIKit/support/ContactSupportModel.h"

#include "Platform/process/Program.h"
#include "Platform/texts/Texts.h"
#include "TAVICore/credentials/KeychainHelper.h"

QString ContactSupportModel::information()
{
    const auto user = KeychainHelper::shared().getUserInfo();
    return localized("contact_support_information", Program::shared().version, Program::shared().build,
                     user ? QString::number(user->id) : "—");
}
