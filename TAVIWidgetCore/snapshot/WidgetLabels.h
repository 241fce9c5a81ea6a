#pragma once

// What the application leaves in the shared defaults, so that the widget speaks and names things as it does.

void setWidgetLanguageCode(const QString &code);
/// The system's, until the application has left its own.
QString widgetLanguageCode();

/// Both are empty where there is none.
struct LocationLabel {
    QString name;
    QString flag;

    bool operator==(const LocationLabel &) const = default;
};

/// Texts by the groups of locations.
void setLocationLabels(const QVariantMap &names, const QVariantMap &flags);
LocationLabel locationLabel(const QString &group);

/// The location on which the tunnel was last raised; for a host of no known location, the first part of its name.
/// The service channel has none.
std::optional<LocationLabel> appliedLocationLabel();
