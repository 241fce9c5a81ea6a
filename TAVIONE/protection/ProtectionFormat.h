#pragma once

#include "Platform/texts/Wording.h"

/// How the screens of the protection write what they count.
struct ProtectionFormat {
    static QString count(qint64 number) { return numberText(number); }
};
