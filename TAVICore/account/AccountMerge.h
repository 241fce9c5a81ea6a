#pragma once

#include "TAVICore/account/UserProfile.h"

/// What a merge of two accounts means for this device.
struct AccountMergeOutcome {
    std::optional<bool> merged;
    /// This device's own token from now on.
    std::optional<QString> token;
    std::optional<APIUserProfile> user;
    std::optional<qint64> survivorUserId;
    std::optional<bool> accountSwitched;

    void fields(JsonFields &json);
};

/// One of the two accounts, before the person confirms.
struct MergePreviewUser {
    std::optional<QString> email;
    std::optional<bool> emailIsPlaceholder;
    std::optional<QString> name;

    QString displayTitle(const QString &placeholderFallback) const;
    void fields(JsonFields &json);
};

struct MergeFromInfo {
    /// How many devices moved to the account that remains.
    std::optional<qint64> transferredPeers;

    void fields(JsonFields &json);
};

/// A code that joins another device: drawn as an image, or typed in its short form.
struct QRGenerateResponse {
    QString token;
    std::optional<QString> shortCode;
    std::optional<QDateTime> expiresAt;
    QString qrData;

    void fields(JsonFields &json);
};

/// Names the code that was scanned or typed.
struct QRAuthorizeRequest {
    std::optional<QString> token;
    std::optional<QString> shortCode;
    /// True when the accounts are only to be shown.
    std::optional<bool> preview;

    void fields(JsonFields &json);
};

struct QRAuthorizeResponse : AccountMergeOutcome {
    bool success = false;
    std::optional<MergeFromInfo> mergedFrom;
    std::optional<MergePreviewUser> sourceUser;
    std::optional<MergePreviewUser> targetUser;

    void fields(JsonFields &json);
};

struct AffiliateAttributeRequest {
    QString affiliateCode;

    void fields(JsonFields &json);
};

/// Entering a partner's code may merge accounts too.
struct AffiliateAttributeResponse : AccountMergeOutcome {
    bool success = false;
    std::optional<QString> message;
    std::optional<bool> alreadyAttributed;

    void fields(JsonFields &json);
};
