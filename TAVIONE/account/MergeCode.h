#pragma once

/// What a person has typed or pasted to merge two accounts. At most one of the fields is set.
struct MergeCode {
    std::optional<QString> token;
    std::optional<QString> shortCode;

    bool operator==(const MergeCode &) const = default;
};

/// Reads a short code in upper or lower case, with or without what separates its groups; a token; or a link that holds
/// either.
MergeCode parseMergeCode(const QString &typed);
