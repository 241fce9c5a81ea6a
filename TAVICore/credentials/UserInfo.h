#pragma once

class JsonFields;

/// What the keychain knows of the signed-in person.
struct UserInfo {
    qint64 id = 0;
    std::optional<QString> email;
    std::optional<QString> name;

    bool operator==(const UserInfo &) const = default;
    void fields(JsonFields &json);
};
