#pragma once

#include "TAVICore/catalogue/VPNLocation.h"

/// One section of the location picker.
struct ContinentGroup {
    /// "EU"; "XX" for locations on no known continent.
    QString id;
    QString title;
    /// The nearest first.
    QList<VPNLocation> locations;

    /// The sections of a list, in the order in which they are shown.
    static QList<ContinentGroup> of(const QList<VPNLocation> &locations);
};

/// "pt" of "pt-BR": what two languages are compared by.
QString languagePrefix(const QString &code);
