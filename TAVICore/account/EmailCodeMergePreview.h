#pragma once

class JsonFields;

struct EmailCodeMergeSide {
    std::optional<qint64> userId;
    std::optional<QString> email;
    std::optional<qint64> devices;
    std::optional<qint64> subscriptions;

    bool operator==(const EmailCodeMergeSide &) const = default;
    void fields(JsonFields &json);
};

/// What moves to the account that remains.
struct EmailCodeMergeTransferable {
    std::optional<qint64> devices;
    std::optional<qint64> subscriptions;

    bool operator==(const EmailCodeMergeTransferable &) const = default;
    void fields(JsonFields &json);
};

/// The two accounts that become one when the person confirms an e-mail address that is taken.
struct EmailCodeMergePreview {
    std::optional<EmailCodeMergeSide> source;
    std::optional<EmailCodeMergeSide> target;
    std::optional<qint64> survivorUserId;
    std::optional<EmailCodeMergeTransferable> transferable;

    /// Names the pair of accounts: "12-34", with -1 for an unknown one.
    QString id() const;

    bool operator==(const EmailCodeMergePreview &) const = default;
    void fields(JsonFields &json);
};
