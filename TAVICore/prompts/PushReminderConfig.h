#pragma once

class JsonFields;

/// How the interval grows when the person keeps putting the reminder off.
struct PushReminderEscalation {
    qint64 afterDismissCount = 3;
    qint64 intervalHoursAfterEscalation = 72;

    bool operator==(const PushReminderEscalation &) const = default;
    void fields(JsonFields &json);
};

/// When the person is reminded of notifications that are switched off, and in which words.
struct PushReminderConfig {
    bool enabled = true;
    qint64 minIntervalHours = 24;
    PushReminderEscalation escalation;
    bool showOnColdStart = true;
    bool showOnForegroundReturn = false;
    /// By application ("vpn", "messenger"), then by language.
    QMap<QString, QMap<QString, QString>> texts;

    /// The reminder with texts of our own, which counts for as long as the service has sent none.
    static PushReminderConfig builtIn();
    /// The text in this language, or else in English, or else in any.
    std::optional<QString> bodyText(const QString &variant, const QString &language) const;

    bool operator==(const PushReminderConfig &) const = default;
    void fields(JsonFields &json);
};
