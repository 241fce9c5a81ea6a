#pragma once

/// Why a tunnel could not be raised, where the fault is ours and not the engine's or the node's.
struct TrustZuriruError : std::exception {
    enum Kind {
        dnsResolutionFailed,
        configurationError,
        connectionFailed,
        invalidState,
        // This one has no message.
        frameworkNotAvailable,
        invalidUri,
    };

    explicit TrustZuriruError(Kind kind, const QString &message = {});
    const char *what() const noexcept override { return text_.constData(); }

    Kind kind;

private:
    QByteArray text_;
};
