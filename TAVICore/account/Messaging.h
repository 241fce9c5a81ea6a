/*
 * Holds what the messaging and call requests send and what they get back. Each record names its
 * JSON fields in fields(), and optional members stand for what a reply may leave out.
 */
#pragma once

// The declaration is enough here, since fields() takes it by reference; the source file includes
// the full type.
class JsonFields;

// The service's messaging and calls, on which other applications of the account run.

struct MatrixLoginResponse {
    std::optional<bool> success;
    QString mxid;
    QString homeserverUrl;
    QString matrixAccessToken;
    QString matrixDeviceId;

    void fields(JsonFields &json);
};

/// Either credentials for the relay of calls, or why there are none.
struct TurnCredentialsResponse {
    // Empty when the reply doesn't say, which differs from a plain false.
    std::optional<bool> success;
    std::optional<QString> username;
    std::optional<QString> password;
    std::optional<QStringList> uris;
    /// In seconds.
    std::optional<qint64> ttl;
    std::optional<QString> error;
    std::optional<QString> code;
    std::optional<QString> message;

    void fields(JsonFields &json);
};

struct VoipTokenRequest {
    QString token;
    QString bundleId;

    void fields(JsonFields &json);
};

struct VoipTokenResponse {
    bool success = false;
    std::optional<qint64> id;
    std::optional<QString> error;

    void fields(JsonFields &json);
};

struct ReportClientRequest {
    QString bundleId;

    void fields(JsonFields &json);
};

struct ReportClientResponse {
    bool success = false;
    QString registrationApp;

    void fields(JsonFields &json);
};

struct UserDirectoryEntry {
    qint64 userId = 0;
    QString mxid;
    std::optional<QString> name;
    std::optional<QString> avatarUrl;
    std::optional<bool> hasMatrixIdentity;
    std::optional<bool> isCorvessaActive;

    // Compares all the fields, so a new name or avatar makes an entry unequal even under the same
    // userId.
    bool operator==(const UserDirectoryEntry &) const = default;
    void fields(JsonFields &json);
};

struct UserDirectoryResponse {
    std::optional<bool> success;
    // The page that searchUsers() asked for by limit and offset.
    QList<UserDirectoryEntry> results;
    /// Over all pages.
    qint64 total = 0;

    void fields(JsonFields &json);
};
