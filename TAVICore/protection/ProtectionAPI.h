#pragma once

#include "Platform/tasks/Task.h"
#include "TAVICore/protection/DNSProtectionState.h"

/// The rules of the content blocker as the service sends them, or why there are none.
struct SafariRulesFetch {
    enum Kind { rules, notModified, noRulesYet };
    Kind kind;
    QByteArray payload;
    /// Names this version; given back to learn whether there is another.
    std::optional<QString> etag;
};

/// DNS protection, each change of which is answered with the new state, and the rules of the content blocker.
/// Days are "2025-03-01".
namespace api {

Task<DNSProtectionState> fetchDNSProtection(QString today, std::optional<QString> lang = {});
Task<DNSProtectionState> updateDNSProtection(DNSProtectionChange change, std::optional<QString> lang = {});
Task<DNSProtectionState> addDNSProtectionException(DNSProtectionExceptionBody exception, QString lang);
/// Without a domain, all exceptions go.
Task<DNSProtectionState> deleteDNSProtectionException(std::optional<QString> domain, QString today, QString lang);
Task<DNSProtectionStatsAck> postDNSProtectionStats(QList<DNSProtectionDay> days);
Task<SafariRulesFetch> fetchSafariRules(std::optional<QString> etag);

} // namespace api
