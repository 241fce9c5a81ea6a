#pragma once

#include "Platform/values/Observation.h"
#include "TAVIONE/protection/DNSProtectionModel.h"

#include <QtQml/qqmlregistration.h>

/// What the models of the protection's pages share: they follow the protection and the language, and know whether
/// their page can be seen.
class ProtectionPageModel : public QObject {
    Q_OBJECT
    QML_ANONYMOUS
    /// Whether the page can be seen; bind it to `Motion.onScreen`.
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

    /// Makes the rows anew and emits changed().
    void update();
    /// Rebuilds what the model keeps rather than works out on each read.
    virtual void makeRows() {}
    /// Refreshes the page when it comes into sight, or when the person returns to the application while it is shown.
    virtual void comeBack() {}

    DNSProtectionModel &protection = DNSProtectionModel::shared();

private:
    bool isShown_ = false;
    Observation language_;
    Observation activity_;
};
