#pragma once

/// Makes a title of a type's name: "Family Plan" of "family_plan", and the product's name of an empty one.
QString displayTitle(const QString &typeName);
