#pragma once

#include "TAVIONE/protection/ProtectionPageModel.h"

/// The page that leads to the protection's other pages, with a line about each.
class ProtectionSettingsModel : public ProtectionPageModel {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QString sites READ sites NOTIFY changed)
    Q_PROPERTY(QString exceptions READ exceptions NOTIFY changed)
    Q_PROPERTY(QString countries READ countries NOTIFY changed)
    /// The content blocker's status line; empty where no blocker is offered.
    Q_PROPERTY(QString blocker READ blocker NOTIFY changed)
    Q_PROPERTY(bool blockerIsOn READ blockerIsOn NOTIFY changed)
    Q_PROPERTY(bool blockerFailed READ blockerFailed NOTIFY changed)

public:
    ProtectionSettingsModel();

    QString sites() const;
    QString exceptions() const;
    QString countries() const { return protection.countriesSummary(); }
    QString blocker() const;
    bool blockerIsOn() const;
    bool blockerFailed() const;

private:
    void comeBack() override;
};
