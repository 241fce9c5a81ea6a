#include "TAVIONE/messages/MacBottomSheetHost.h"

#include "Platform/world/World.h"

MacBottomSheetHost &MacBottomSheetHost::shared()
{
    return World::shared<MacBottomSheetHost>();
}

void MacBottomSheetHost::present(std::optional<LifecyclePresentation> presentation)
{
    presentation_ = std::move(presentation);
    Q_EMIT changed();
}
