#include "Platform/tasks/Task.h"

template Task<> tasks::runClosure(Closure, Task<> (*)(void *));
