#pragma once

/// Puts the brand's icon on all windows of the program.
void useBrandIcon();
