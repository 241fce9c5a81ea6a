#pragma once

class JsonFields;

/// The signed-in account, as the service describes it.
struct APIUserProfile {
    qint64 id = 0;
    /// May be a placeholder: show displayEmail().
    std::optional<QString> email;
    std::optional<bool> emailIsPlaceholder;
    std::optional<QString> name;
    std::optional<QString> avatar;
    std::optional<QDateTime> createdAt;
    std::optional<QString> registrationType;
    std::optional<bool> hasGoogle;
    std::optional<bool> hasApple;
    std::optional<bool> hasTelegram;
    std::optional<bool> hasEmailAuth;
    std::optional<QString> googleEmail;
    std::optional<QString> appleEmail;
    std::optional<bool> appleEmailHidden;
    std::optional<bool> emailUpdated;
    std::optional<QString> emailRejectedReason;
    std::optional<QString> telegramUsername;
    std::optional<QString> telegramName;
    std::optional<QString> role;
    std::optional<QString> picture;
    std::optional<QString> deviceId;

    /// An account that nobody but this device can sign in to.
    bool isDeviceAccount() const;
    std::optional<QString> displayEmail() const;

    void fields(JsonFields &json);
};

struct UpdateProfileRequest {
    std::optional<QString> name;
    std::optional<QString> email;

    void fields(JsonFields &json);
};

/// The addresses that the service makes up for accounts without one, known by their endings in BrandConfig.
/// They are never shown, nor stored as the person's.
struct PlaceholderEmail {
    static bool isPlaceholder(const std::optional<QString> &email);
    /// The address, if it is one to be shown.
    static std::optional<QString> display(const std::optional<QString> &email,
                                          const std::optional<bool> &isPlaceholder = {});
};
