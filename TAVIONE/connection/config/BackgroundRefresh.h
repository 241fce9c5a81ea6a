#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/time/Clock.h"

/// Keeps the assignment and the list of locations fresh while nobody opens the application.
class BackgroundRefresh {
public:
    static BackgroundRefresh &shared();
    void start();

private:
    void refresh();

    Timer timer_;
    TaskOwner tasks_;
};
