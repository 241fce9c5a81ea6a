#pragma once

/// What a person has typed or pasted to merge two accounts. One of the two at most.
struct MergeCode {
    std::optional<QString> token;
    std::optional<QString> shortCode;

    bool operator==(const MergeCode &) const = default;
};

/// A short code in any case, a token, or a link with either.
MergeCode parseMergeCode(const QString &typed);
