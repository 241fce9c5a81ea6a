#pragma once

#include "TAVICore/credentials/UserInfo.h"

/// The account that the application is signed in to. Without a token nobody is signed in. The secrets lie
/// where the brand's other programs find them too, see SharedAuthKeychain.
class KeychainHelper {
public:
    static KeychainHelper &shared();

    std::optional<QString> getToken();
    /// For a sign-in, and for the next token of the same session. Both post AuthTokenSaved or AuthTokenSaveFailed.
    bool saveToken(const QString &token);
    bool renewToken(const QString &token);
    bool deleteToken();

    std::optional<UserInfo> getUserInfo() const;
    void saveUserInfo(qint64 id, const std::optional<QString> &email, const std::optional<QString> &name);
    void deleteUserInfo();

    /// Stays when a session ends by itself.
    std::optional<qint64> getLastLoggedInUserId() const;
    void saveLastLoggedInUserId(qint64 id);
    void deleteLastLoggedInUserId();

    bool retireDeviceIdAfterAccountDeletion();
};
