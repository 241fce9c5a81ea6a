#pragma once

/// Whose answer is it? One number counts this program's sign-ins and sign-outs. Whoever asks for something of the
/// person notes it first, and neither stores nor shows an answer that comes under another:
///
///     const AccountEpoch asked;
///     const auto profile = co_await fetchProfile();
///     if (!asked.isCurrent())
///         co_return;
class AccountEpoch {
public:
    /// The present one.
    AccountEpoch();

    bool isCurrent() const { return *this == AccountEpoch(); }
    bool operator==(const AccountEpoch &) const = default;

    /// Somebody has signed in or out. A refreshed token is the same session.
    static void advance();

private:
    quint64 number_;
};
