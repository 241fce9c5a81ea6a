#pragma once

#include "Platform/values/Observation.h"

#include <QQmlEngine>

/// What all windows of the application share: one engine for their markup, and the side from which the
/// chosen language reads.
class Interface : public QQmlEngine {
public:
    static Interface &shared();
    Interface();

private:
    Observation language_;
};
