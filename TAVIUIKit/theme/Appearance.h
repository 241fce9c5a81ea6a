#pragma once

/// Whether the person chose the dark look. It is the one at first.
bool appThemeIsDark();

/// Gives the whole application a look. The launch does so first of all; later choices apply themselves.
void applyAppAppearance(bool dark);
