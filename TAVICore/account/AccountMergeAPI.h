#pragma once

#include "Platform/tasks/Task.h"
#include "TAVICore/account/AccountMerge.h"

/// Joining two accounts by a code that one device shows and the other scans or is typed.
namespace api {

Task<QRGenerateResponse> generateMergeQR();
Task<QRAuthorizeResponse> previewMergeQR(std::optional<QString> token, std::optional<QString> shortCode);
Task<QRAuthorizeResponse> authorizeMergeQR(QString token);
Task<QRAuthorizeResponse> authorizeMergeShortCode(QString shortCode);
/// Never throws APIError.
Task<> cancelMergeQR(std::optional<QString> token, std::optional<QString> shortCode);
Task<AffiliateAttributeResponse> attributeAffiliate(QString code);

} // namespace api
