#pragma once

/// Compares dotted numbers: 1.2 is 1.2.0, 1.9 is less than 1.10, and a piece that is no number counts as 0.
bool isVersionLessThan(const QString &one, const QString &other);
