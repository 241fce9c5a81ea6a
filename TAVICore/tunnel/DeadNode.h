#pragma once

#include "Platform/tasks/Task.h"

/// Whether a configuration leads to a node that is down, while the present one's answers. The service may name such a
/// node, and be within reach only through the tunnel that would be left for it.
Task<bool> leadsToDeadNode(QString config, QString present);
