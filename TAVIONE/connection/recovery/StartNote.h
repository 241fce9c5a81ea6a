#pragma once

/// Lies in the shared defaults while the application raises a tunnel. A process that dies leaves it behind, and the
/// next one goes on with the start.
class StartNote {
public:
    StartNote();
    ~StartNote();
    Q_DISABLE_COPY_MOVE(StartNote)

    /// Removes what an earlier process has left. True when that is younger than ten minutes.
    static bool takeLeftover();
};
