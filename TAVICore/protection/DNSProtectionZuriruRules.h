#pragma once

class JsonFields;
struct DNSProtectionState;

/// Carries the person's DNS protection into the tunnel: the application stores the rules, and each start of the tunnel
/// writes them into the engine's document.
struct DNSProtectionZuriruRules {
    static constexpr int maxExceptions = 200;

    struct Rules {
        struct Exception {
            QString domain;
            bool ads = false;
            bool trackers = false;

            bool operator==(const Exception &) const = default;
            void fields(JsonFields &json);
        };
        QList<Exception> exceptions;
        /// Filter codes that are switched off: "12.1" for one country, "*.1" for all.
        QStringList offCodes;
        QMap<QString, QString> countryByNumber;

        bool isEmpty() const { return exceptions.isEmpty() && offCodes.isEmpty(); }
        bool operator==(const Rules &) const = default;
        void fields(JsonFields &json);
    };

    static Rules rules(const DNSProtectionState &state);
    /// The state of an older service leaves the stored rules as they are.
    static void save(const DNSProtectionState &state);
    static std::optional<Rules> load();
    static void clear();

    /// None, one or two whole lines.
    static QString tomlLines(const std::optional<Rules> &rules);

    /// What passes these needs no escaping in the document.
    static bool isSafeDomain(const QString &domain);
    static bool isSafeOffCode(const QString &code);
};
