#pragma once

/// Closes the folder that the application shares with the tunnel and the widget to everybody else, and removes
/// what may not stay there from one run to the next. Done at each start.
void tidyAppGroup();

/// Whether this copy looks for updates itself. One from a store is updated by the store.
bool isDirectDistribution();
