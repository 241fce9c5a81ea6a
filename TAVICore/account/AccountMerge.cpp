#include "TAVICore/account/AccountMerge.h"

#include "Platform/json/Json.h"

JSON_FIELDS(AccountMergeOutcome, merged, token, user, survivorUserId, accountSwitched)
JSON_FIELDS(MergePreviewUser, email, emailIsPlaceholder, name)
JSON_FIELDS(MergeFromInfo, transferredPeers)
JSON_FIELDS(QRGenerateResponse, token, shortCode, expiresAt, qrData)
JSON_FIELDS(QRAuthorizeRequest, token, shortCode, preview)
JSON_FIELDS(AffiliateAttributeRequest, affiliateCode)

void QRAuthorizeResponse::fields(JsonFields &json)
{
    AccountMergeOutcome::fields(json);
    json(NAMED(success, mergedFrom, sourceUser, targetUser));
}

void AffiliateAttributeResponse::fields(JsonFields &json)
{
    AccountMergeOutcome::fields(json);
    json(NAMED(success, message, alreadyAttributed));
}

QString MergePreviewUser::displayTitle(const QString &placeholderFallback) const
{
    const QString title = name.value_or("").trimmed();
    return title.isEmpty() ? PlaceholderEmail::display(email, emailIsPlaceholder).value_or(placeholderFallback) : title;
}
