#pragma once

/// Keeps the app group's folder closed to other users, and free of files in which earlier versions left secrets.
/// The application sweeps at its start, the extension while its tunnel runs.
struct AppGroupHygiene {
    static void sweep();
};
