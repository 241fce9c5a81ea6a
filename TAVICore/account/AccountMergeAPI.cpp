#include "TAVICore/account/AccountMergeAPI.h"

#include "TAVICore/api/Requests.h"
#include "TAVICore/log/AppLogger.h"

Task<QRGenerateResponse> api::generateMergeQR()
{
    return post<QRGenerateResponse>("/auth/qr/generate", EmptyRequest());
}

Task<QRAuthorizeResponse> api::previewMergeQR(std::optional<QString> token, std::optional<QString> shortCode)
{
    return post<QRAuthorizeResponse>("/auth/qr/authorize", QRAuthorizeRequest{token, shortCode, true});
}

Task<QRAuthorizeResponse> api::authorizeMergeQR(QString token)
{
    return post<QRAuthorizeResponse>("/auth/qr/authorize", QRAuthorizeRequest{.token = token});
}

Task<QRAuthorizeResponse> api::authorizeMergeShortCode(QString shortCode)
{
    return post<QRAuthorizeResponse>("/auth/qr/authorize", QRAuthorizeRequest{.shortCode = shortCode});
}

Task<> api::cancelMergeQR(std::optional<QString> token, std::optional<QString> shortCode)
{
    try {
        co_await post<SimpleResponse>("/auth/qr/cancel", QRAuthorizeRequest{token, shortCode});
    } catch (const APIError &error) {
        AppLogger::api.debug("cancelMergeQR failed (non-fatal): %s", error.what());
    }
}

Task<AffiliateAttributeResponse> api::attributeAffiliate(QString code)
{
    return post<AffiliateAttributeResponse>("/affiliate/attribute", AffiliateAttributeRequest{code});
}
