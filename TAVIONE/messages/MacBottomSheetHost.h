#pragma once

#include "Platform/values/Observation.h"
#include "TAVIONE/messages/LifecyclePresentation.h"
#include "TAVIUIKit/UIKit.h"

/// The screen of the service that lies over the windows with a `MacNoticeSheetModifier`, if there is one.
class MacBottomSheetHost : public QObject {
    Q_OBJECT
    Q_PROPERTY(bool presents READ presents NOTIFY changed)

public:
    static MacBottomSheetHost &shared();

    /// Starts presenting whatever the LifecycleCoordinator has pending.
    void start();
    /// Dismisses the screen and does what its pressed button says.
    static void performLifecycleAction(const LifecycleButtonAction &action);

    void present(std::optional<LifecyclePresentation> presentation);
    const std::optional<LifecyclePresentation> &presentation() const { return presentation_; }
    bool presents() const { return presentation_.has_value(); }

Q_SIGNALS:
    void changed();

private:
    std::optional<LifecyclePresentation> presentation_;
    Observation pending_;
};

struct MacBottomSheetHostInMarkup {
    Q_GADGET
    QML_FOREIGN(MacBottomSheetHost)
    QML_NAMED_ELEMENT(MacBottomSheetHost)
    QML_SINGLETON

public:
    static MacBottomSheetHost *create(QQmlEngine *, QJSEngine *) { return sharedWithMarkup<MacBottomSheetHost>(); }
};
