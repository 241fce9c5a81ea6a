#pragma once

#include "TAVICore/catalogue/VPNLocation.h"

/// One section of the location picker.
struct ContinentGroup {
    /// The continent's code, such as "EU"; "XX" for locations on no known continent.
    QString id;
    QString title;
    /// The section's locations, the nearest first.
    QList<VPNLocation> locations;

    /// The sections of a list, in the order in which they are shown.
    static QList<ContinentGroup> of(const QList<VPNLocation> &locations);
};

/// The part of a language code that languages are compared by: "pt" of "pt-BR".
QString languagePrefix(const QString &code);
