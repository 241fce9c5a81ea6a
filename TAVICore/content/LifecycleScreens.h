#pragma once

class JsonFields;

// Screens whose whole content comes from the service. Section by section, what can't be read is left out.

/// A second text that takes turns with a section's own.
struct LifecycleFlip {
    std::optional<QString> text;
    std::optional<QString> color;
    std::optional<qint64> intervalMs;

    void fields(JsonFields &json);
};

struct LifecycleSectionStyle {
    std::optional<qint64> fontSize;
    std::optional<QString> fontWeight;
    /// A name, or "#" and six hexadecimal digits.
    std::optional<QString> color;
    std::optional<QString> align;
    std::optional<bool> boxed;
    std::optional<qint64> offsetLines;
    std::optional<LifecycleFlip> flip;

    void fields(JsonFields &json);
};

struct LifecycleSection {
    QString id;
    QString type = "paragraph";
    std::optional<QString> text;
    std::optional<QString> buttonText;
    /// See LifecycleButtonAction.
    std::optional<QString> buttonAction;
    std::optional<LifecycleSectionStyle> style;

    void fields(JsonFields &json);
};

struct LifecycleScreen {
    QList<LifecycleSection> sections;

    void fields(JsonFields &json);
};

struct LifecycleButtonAction {
    enum Kind { Close, EnterApp, OpenSettings, Deeplink, Unknown };

    static LifecycleButtonAction fromWire(const std::optional<QString> &text);

    Kind kind = Close;
    /// The deep link, or the whole text of an unknown action.
    QString target;

    bool operator==(const LifecycleButtonAction &) const = default;
};

struct LifecycleScreensResponse {
    qint64 version = 0;
    QMap<QString, LifecycleScreen> screens;

    void fields(JsonFields &json);
};

/// Which screen comes next, if any, and what is put into the places of its texts.
struct LifecycleNextResponse {
    std::optional<QString> screenId;
    /// Texts, numbers, truth values or null.
    QJsonObject params;
    std::optional<QString> action;
    /// Given back once the screen was shown.
    std::optional<QString> ackKey;

    void fields(JsonFields &json);
};

struct LifecycleScreenShownBody {
    QString ackKey;

    void fields(JsonFields &json);
};
