#pragma once

class JsonFields;

/// The domains that the content blocker blocks, as the service sends and the application keeps them.
struct SafariContentRules {
    struct Rule {
        /// The domain, what it is (1 an ad, 2 a tracker), and the number of its country, 0 for all.
        QString d;
        int k = 0;
        int c = 0;

        bool operator==(const Rule &) const = default;
        void fields(JsonFields &json);
    };
    struct Payload {
        qint64 version = 0;
        QList<Rule> rules;

        bool operator==(const Payload &) const = default;
        void fields(JsonFields &json);
    };
};
