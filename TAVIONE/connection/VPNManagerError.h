#pragma once

#include "TAVICore/events/ErrorReason.h"

/// Why a connect failed, where the reason is the application's own and not the VPN service's (VPNError).
class VPNManagerError : public std::exception, public HasReason {
public:
    enum Code {
        managerNotInitialized,
        invalidConfiguration,
        connectionFailed,
        permissionDenied,
        personalConfigUnavailable
    };

    explicit VPNManagerError(Code code);

    Code code;

    /// The error's text for the person.
    QString errorDescription() const;
    QString reason() const override;
    const char *what() const noexcept override { return text_.constData(); }

private:
    QByteArray text_;
};
