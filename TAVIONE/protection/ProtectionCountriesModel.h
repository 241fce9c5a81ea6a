#pragma once

#include "TAVIONE/protection/ProtectionPageModel.h"
#include "TAVIUIKit/forms/RowList.h"

struct ProtectionCountryRow {
    Q_GADGET
    QML_VALUE_TYPE(protectionCountryRow)
    Q_PROPERTY(QString code MEMBER code CONSTANT)
    Q_PROPERTY(QString badge MEMBER badge CONSTANT)
    Q_PROPERTY(QString name MEMBER name CONSTANT)
    Q_PROPERTY(QString detail MEMBER detail CONSTANT)
    Q_PROPERTY(bool blocksAds MEMBER blocksAds CONSTANT)
    Q_PROPERTY(bool blocksTrackers MEMBER blocksTrackers CONSTANT)
    Q_PROPERTY(double adsShare MEMBER adsShare CONSTANT)
    Q_PROPERTY(double trackersShare MEMBER trackersShare CONSTANT)
    Q_PROPERTY(QString total MEMBER total CONSTANT)

public:
    QString code;
    QString badge;
    QString name;
    QString detail;
    bool blocksAds = true;
    bool blocksTrackers = true;
    /// The part of the bar that ads take. The country with the most blocked fills the whole bar.
    double adsShare = 0;
    double trackersShare = 0;
    QString total;

    bool operator==(const ProtectionCountryRow &) const = default;
};

/// Ads and trackers by country: a switch for each, and how many were blocked.
class ProtectionCountriesModel : public ProtectionPageModel {
    Q_OBJECT
    QML_ELEMENT
    /// Whether the counts cover seven days rather than today.
    Q_PROPERTY(bool week MEMBER week_ WRITE setWeek NOTIFY changed)
    Q_PROPERTY(QAbstractListModel *countries READ countries CONSTANT)
    /// The countries' rows for the bars; null where the service doesn't count by country.
    Q_PROPERTY(QAbstractListModel *statistics READ statistics NOTIFY changed)

public:
    ProtectionCountriesModel() { makeRows(); }

    void setWeek(bool week);
    RowList *countries() { return &countries_; }
    RowList *statistics() { return protection.state() && protection.state()->byCountry ? &countries_ : nullptr; }

    Q_INVOKABLE void setAds(const QString &code, bool on);
    Q_INVOKABLE void setTrackers(const QString &code, bool on);

private:
    void makeRows() override;

    bool week_ = false;
    RowList countries_;
};
