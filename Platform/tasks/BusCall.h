#pragma once

#include "Platform/tasks/Task.h"
#include "Platform/time/Clock.h"

#include <QDBusConnection>
#include <QDBusMessage>

/// The reply to a D-Bus call, which is an error when none comes in time.
Task<QDBusMessage> answerTo(QDBusMessage call, QDBusConnection bus, Seconds limit = 25s);
