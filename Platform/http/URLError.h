#pragma once

/// Why a request got no answer. An HTTP status is never one of these: it is an answer.
struct URLError : std::exception {
    enum Code {
        Cancelled, // also when a TrustDelegate refused the server
        TimedOut,
        CannotFindHost,
        DNSLookupFailed,
        CannotConnectToHost,
        NetworkConnectionLost, // something went out, and no whole answer came back
        NotConnectedToInternet,
        SecureConnectionFailed,
        BadServerResponse,
        CannotParseResponse,
        ServerCertificateUntrusted,
        ServerCertificateHasBadDate,
        ServerCertificateNotYetValid,
        ServerCertificateHasUnknownRoot,
        InternationalRoamingOff,
        CallIsActive,
        DataNotAllowed,
        Other,
    };

    explicit URLError(Code code, const QString &text = {}, bool trustFailure = false);
    const char *what() const noexcept override { return text_.constData(); }

    Code code;
    /// Whether the server's certificate was the reason.
    bool trustFailure;

private:
    QByteArray text_;
};
