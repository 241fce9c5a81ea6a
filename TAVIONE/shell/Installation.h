#pragma once

/// Whether this copy is no Flatpak or Snap. The service names a newest version for each of the two kinds.
bool isDirectDistribution();
