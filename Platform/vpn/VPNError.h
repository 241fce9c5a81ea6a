#pragma once

class JsonFields;

/// Why the VPN service refused a call, or why a tunnel didn't rise or fell. It travels unchanged from the
/// engine through the extension and the service to whoever asks.
struct VPNError : std::exception {
    /// The codes of the service's own domain.
    enum Code {
        /// The profile was never saved, or is gone.
        configurationInvalid = 1,
        configurationDisabled = 2,
        /// No tunnel is up to take a message, or the provider failed without a code of its own.
        connectionFailed = 3,
        /// Another program has removed the profile since this copy was loaded.
        configurationStale = 4,
        /// The person refused the permission.
        configurationReadWriteFailed = 5,
        /// The service can't be started, or died in the call.
        serviceUnavailable = 6,
        /// The tunnel's extension died, hung, or can't be started.
        extensionLost = 7,
        /// The profiles' file can't be read or written.
        storageFailed = 8,
    };
    static constexpr auto serviceDomain = "VPNErrorDomain";

    /// A boolean in a suite of the shared defaults.
    struct Wish {
        QString suite;
        QString key;
        void fields(JsonFields &json);
    };

    VPNError() = default;
    VPNError(Code code, QString text) : VPNError(serviceDomain, code, std::move(text)) {}
    VPNError(QString domain, int code, QString text) : domain(std::move(domain)), code(code), text(std::move(text)) {}
    /// A VPNError as it is; anything else as connectionFailed with its description.
    static VPNError from(const std::exception_ptr &error);

    /// "domain code: text".
    const char *what() const noexcept override;
    bool is(Code wanted) const { return domain == serviceDomain && code == wanted; }
    /// Whether the code is one of those that say that the profile may not be saved or used: 1, 2, 4 and 5.
    bool isPermissionFailure() const;
    /// Whether a process has died, which says nothing of the server.
    bool isLostProcess() const { return is(extensionLost) || is(serviceUnavailable); }
    void fields(JsonFields &json);

    QString domain;
    int code = 0;
    QString text;

    /// For a provider that refuses because the person doesn't wish to be connected: on-demand starts nothing
    /// while this is stored as false.
    std::optional<Wish> waitsFor;
    /// For a provider that knows that trying again can't help: on-demand starts nothing until a program does.
    bool isFinal = false;

private:
    mutable QByteArray what_;
};
