#pragma once

/// "Family Plan" for "family_plan"; the product's name for an empty one.
QString displayTitle(const QString &typeName);
