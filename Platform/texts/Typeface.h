#pragma once

/// Gives the program's windows their font, and for each script that it lacks the one that goes with it.
void useInterfaceTypeface();
