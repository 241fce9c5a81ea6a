#pragma once

/// Whether the person chose the dark look, which is also the default.
bool appThemeIsDark();

/// Gives the whole application a look. The launch does so first of all; later choices apply themselves.
void applyAppAppearance(bool dark);
