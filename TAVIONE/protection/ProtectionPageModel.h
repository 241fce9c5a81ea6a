#pragma once

#include "Platform/values/Observation.h"
#include "TAVIONE/protection/DNSProtectionModel.h"

#include <QtQml/qqmlregistration.h>

/// What the models of the protection's pages share: they follow the protection and the language, and know whether
/// their page can be seen.
class ProtectionPageModel : public QObject {
    Q_OBJECT
    QML_ANONYMOUS
    /// Bind it to `Motion.onScreen`.
    Q_PROPERTY(bool shown READ isShown WRITE setShown NOTIFY shownChanged)
    Q_PROPERTY(bool canChange READ canChange NOTIFY changed)

public:
    bool isShown() const { return isShown_; }
    void setShown(bool isShown);
    bool canChange() const { return protection.isAvailable(); }

Q_SIGNALS:
    void changed();
    void shownChanged();

protected:
    ProtectionPageModel();

    /// Anything that the page shows may be different now.
    void update();
    /// For what is kept rather than worked out when it is read.
    virtual void makeRows() {}
    /// The page has come into sight, or the person has come back to it.
    virtual void comeBack() {}

    DNSProtectionModel &protection = DNSProtectionModel::shared();

private:
    bool isShown_ = false;
    Observation language_;
    Observation activity_;
};
