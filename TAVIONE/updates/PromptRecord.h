#pragma once

class JsonFields;

/// What has become of the offer of one version. Only that of the latest is kept.
struct PromptRecord {
    QString version;
    qint64 laterCount = 0;
    std::optional<QDateTime> firstShownAt;

    /// A fresh one, unless the stored one is of this version.
    static PromptRecord load(const QString &version);
    void save() const;

    bool isFrozen() const;
    void track(const QString &event, const std::optional<QString> &state = {}) const;

    void fields(JsonFields &json);
};
