#pragma once

/// The device's day at a moment in seconds since 1970, or so many days before it: "2026-03-05". As texts, keys
/// stand in the order of time.
QString dayKey(double moment, int daysBack = 0);
