#include "TAVIUIKit/theme/Appearance.h"

#include "TAVIUIKit/theme/Theme.h"

bool appThemeIsDark()
{
    return Theme::choice() != "light";
}

void applyAppAppearance(bool dark)
{
    if (qApp)
        Theme::setApplicationDark(dark);
}
