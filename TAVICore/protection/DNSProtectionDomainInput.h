#pragma once

struct DNSProtectionDomainInput {
    /// The domain that a person means by what they typed or pasted, a whole address included; nothing when
    /// there is none.
    static std::optional<QString> normalize(const QString &typed);
};
