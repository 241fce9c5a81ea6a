/*
 * Offers one state to QML as read-only properties, which all share one change signal.
 */
#pragma once

#include "TAVIUIKit/signin/RestrictedRegionState.h"

#include <QtQml/qqmlregistration.h>

/// A RestrictedRegionState in words, for RestrictedRegionView. Its host makes it, and sets each new state.
class RestrictedRegionModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(double progress READ progress NOTIFY changed)
    Q_PROPERTY(QString subtitle READ subtitle NOTIFY changed)
    Q_PROPERTY(QString status READ status NOTIFY changed)
    Q_PROPERTY(QStringList completedSteps READ completedSteps NOTIFY changed)

public:
    // Emits changed() even if the new state equals the old one.
    void setState(const RestrictedRegionState &state);

    double progress() const { return state_.progress; }
    QString subtitle() const;
    QString status() const;
    QStringList completedSteps() const { return state_.completedSteps; }

Q_SIGNALS:
    void changed();

private:
    // Until the first setState() this is the default: progress 0 and the "init_preparing" status.
    RestrictedRegionState state_;
};
