#pragma once

class JsonFields;

/// What has become of the offer to update to one version. Only the latest version's record is kept.
struct PromptRecord {
    QString version;
    qint64 laterCount = 0;
    std::optional<QDateTime> firstShownAt;

    /// Returns the stored record if it is of this version, and otherwise a fresh one.
    static PromptRecord load(const QString &version);
    void save() const;

    bool isFrozen() const;
    void track(const QString &event, const std::optional<QString> &state = {}) const;

    void fields(JsonFields &json);
};
