#include "TAVIUIKit/messages/SystemMessage.h"

#include "Platform/texts/Texts.h"
#include "TAVICore/brand/BrandConfig.h"

QString SystemMessage::communityLine() const
{
    const auto address = BrandConfig::current().telegramURL.toString(QUrl::FullyEncoded);
    return showCommunity && !address.isEmpty() ? localized("community_help_telegram", address) : QString();
}
