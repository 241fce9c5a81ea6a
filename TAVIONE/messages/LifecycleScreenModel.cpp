/*
 * Turns the screen presented by MacBottomSheetHost into rows for the markup, and passes button
 * presses back to the host. It rebuilds the rows when the host signals a change, and once at
 * construction for a screen that is already up.
 */
#include "TAVIONE/messages/LifecycleScreenModel.h"

#include "TAVIONE/messages/MacBottomSheetHost.h"

LifecycleScreenModel::LifecycleScreenModel()
{
    connect(&MacBottomSheetHost::shared(), &MacBottomSheetHost::changed, this, &LifecycleScreenModel::follow);
    follow();
}

void LifecycleScreenModel::follow()
{
    const auto &presentation = MacBottomSheetHost::shared().presentation();
    if (!presentation)
        return;
    hasHero_ = false;
    rows_.clear();
    for (const auto &section : presentation->screen.sections) {
        if (section.type == "hero") {
            hasHero_ = true;
            continue;
        }
        const auto row = LifecycleRow::of(section, presentation->params);
        if (!rows_.isEmpty()) {
            auto &above = rows_.last();
            // The gap is kept by the upper row, so it can be set only once the next row is known;
            // the last row keeps 0. Two adjacent buttons stay 8 apart.
            above.gapGrows = !(above.isButton && row.isButton);
            above.gap = above.gapGrows ? 14 : 8;
        }
        rows_ << row;
    }
    Q_EMIT changed();
}

double LifecycleScreenModel::scaleFor(double width, double height)
{
    // The tighter side decides, and a side not yet known counts as 1: 393 by 500 gives min(1,
    // 0.66), raised to 0.75.
    return std::clamp(std::min(width > 0 ? width / 393 : 1, height > 0 ? height / 759 : 1), 0.75, 1.15);
}

void LifecycleScreenModel::perform(const QString &action)
{
    MacBottomSheetHost::performLifecycleAction(LifecycleButtonAction::fromWire(action));
}
