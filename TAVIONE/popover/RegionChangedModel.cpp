/*
 * Turns a RegionChanged message into a country code and a title for the view, and takes the code
 * back when the timer ends.
 */
#include "TAVIONE/popover/RegionChangedModel.h"

#include "Platform/texts/Texts.h"
#include "Platform/texts/Wording.h"
#include "Platform/values/Messages.h"
#include "TAVICore/catalogue/VPNEntries.h"

RegionChangedModel::RegionChangedModel()
{
    news_ = observe<RegionChanged>([this](const RegionChanged &change) {
        country_ = change.country.toUpper();
        const auto name = regionName(country_);
        title_ = localized("region_changed_title", name.isEmpty() ? country_ : name);
        end_ = Clock::shared().after(3s, [this] { dismiss(); });
        Q_EMIT changed();
    });
}

void RegionChangedModel::dismiss()
{
    // The title keeps its text; the empty code alone says that there is nothing to tell.
    country_.clear();
    Q_EMIT changed();
}
