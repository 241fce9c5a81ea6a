#pragma once

/// What a ProtectionWeekChart shows below its bars.
struct ProtectionWeekChart {
    /// The shortest names of the last days, today last.
    static QStringList dayLabels(int count);
};
