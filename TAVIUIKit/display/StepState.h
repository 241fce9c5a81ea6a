#pragma once

#include <QtQml/qqmlregistration.h>

/// How far the step of a StepRow is.
namespace StepState {
Q_NAMESPACE
QML_ELEMENT
enum Value { Waiting, Running, Done, Failed };
Q_ENUM_NS(Value)
} // namespace StepState
