#pragma once

#include "VPNService/ExtensionLine.h"

/// An extension as a child process. Only the brand's tunnel is started, whatever a profile says.
class ExtensionProcess : public ExtensionLine {
public:
    explicit ExtensionProcess(const QString &provider);
    ~ExtensionProcess() override;

    static bool canStart(const QString &provider);

    void send(const ExtensionOrder &order) override;

private:
    void read();

    QProcess process_;
    bool wasStarted_ = false;
};
