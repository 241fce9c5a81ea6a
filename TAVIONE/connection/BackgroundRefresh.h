#pragma once

#include "Platform/time/Clock.h"

/// Keeps the assignment and the list of locations fresh while nobody opens the application.
class BackgroundRefresh {
public:
    static BackgroundRefresh &shared();
    void start();

private:
    Timer timer_;
};
