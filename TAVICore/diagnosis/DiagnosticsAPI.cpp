/*
 * Sends a diagnosis' requests to the service. Fetching the targets turns an APIError into a
 * status, while the other two let errors through to the caller.
 */
#include "TAVICore/diagnosis/DiagnosticsAPI.h"

#include "TAVICore/api/Requests.h"
#include "TAVICore/brand/BrandInfo.h"

Task<DiagnosticTargetsAnswer> api::getDiagnosticTargets()
{
    try {
        const auto targets =
            co_await get<DiagnosticTargets>("/diagnostics/targets", {.cachePolicy = CachePolicy::IgnoreAll});
        co_return DiagnosticTargetsAnswer{200, std::make_shared<const DiagnosticTargets>(targets)};
    } catch (const APIError &error) {
        // A reply did come but couldn't be read, hence 200 with null targets.
        if (error.kind == APIError::DecodingError)
            co_return DiagnosticTargetsAnswer{200};
        // Only these kinds pass their status on, such as 404; the others give 0.
        const bool isPlain = error.kind == APIError::HttpError || error.kind == APIError::ServerError;
        co_return DiagnosticTargetsAnswer{isPlain ? error.httpStatusCode.value_or(0) : 0};
    }
}

Task<DiagnosticsResponse> api::postDiagnostics(DiagnosticsPayload report)
{
    return post<DiagnosticsResponse>("/diagnostics", report);
}

Task<> api::reportVpnFailure(VpnFailureReport report)
{
    if (BrandInfo::telemetryEnabled())
        co_await post("/analytics/vpn-failure", report);
}
