#pragma once

#include "TAVICore/connection/Bypass.h"

/// Whether two ids name one zone: the Cyrillic one goes by "рф" and by "rf".
bool isSameZone(const QString &one, const QString &other);
bool hasZone(const BypassSettings &settings, const QString &id);

/// The names and wildcards that the settings stand for, as the tunnel's engine wants them.
QStringList directAccessDomains(const BypassSettings &settings, const BypassCatalog &catalogue);
