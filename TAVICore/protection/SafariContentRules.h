#pragma once

#include "TAVICore/protection/DNSProtectionZuriruRules.h"

/// The domains that the content blocker blocks, as the service sends them, and the browser's two lists that are made
/// of them. The lists follow the switches and exceptions of the DNS protection.
struct SafariContentRules {
    struct Rule {
        /// The domain, what it is (a Blocker), and the number of its country, 0 for all.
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

    enum class Blocker { ads = 1, trackers = 2 };
    static constexpr std::array blockers = {Blocker::ads, Blocker::trackers};
    /// The most rules that a list may hold, exceptions included.
    static constexpr qsizetype cap = 149'000;
    /// Blocks nothing. A browser refuses a list without any rule.
    static constexpr auto emptyListJSON =
        R"([{"trigger":{"url-filter":"^tavi-never-matches:"},"action":{"type":"block"}}])";

    struct Built {
        QByteArray json;
        /// How many domains are blocked, and how many more found no room.
        qsizetype kept = 0;
        qsizetype dropped = 0;
    };
    /// Heavy, and safe on a worker.
    static Built build(const QList<Rule> &rules, Blocker blocker,
                       const std::optional<DNSProtectionZuriruRules::Rules> &tunnel);

    static QString fileName(Blocker blocker);
    /// Nothing where the app group has no folder.
    static std::optional<QString> filePath(Blocker blocker);
    static std::optional<QString> payloadPath();
    /// The stored list, or the one that blocks nothing.
    static QByteArray rulesForExtension(Blocker blocker);
};
