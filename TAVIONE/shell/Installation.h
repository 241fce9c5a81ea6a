#pragma once

/// Whether this copy looks for updates itself. One from a store is updated by the store.
bool isDirectDistribution();
