#pragma once

#include "TAVIONE/protection/ProtectionPageModel.h"
#include "TAVIUIKit/forms/RowList.h"

struct ProtectionSiteRow {
    Q_GADGET
    QML_VALUE_TYPE(protectionSiteRow)
    Q_PROPERTY(QString id MEMBER id CONSTANT)
    Q_PROPERTY(QString domain MEMBER domain CONSTANT)
    Q_PROPERTY(QString color MEMBER color CONSTANT)
    Q_PROPERTY(QString symbol MEMBER symbol CONSTANT)
    Q_PROPERTY(QString detail MEMBER detail CONSTANT)
    Q_PROPERTY(bool isLocked MEMBER isLocked CONSTANT)
    Q_PROPERTY(bool isAllowed MEMBER isAllowed CONSTANT)
    Q_PROPERTY(bool isHinted MEMBER isHinted CONSTANT)

public:
    QString id;
    QString domain;
    /// The name of a colour of ProtectionPalette.
    QString color;
    QString symbol;
    QString detail;
    /// Whether the site can't be allowed, because its category takes no exceptions.
    bool isLocked = false;
    bool isAllowed = false;
    /// Whether `detail` says why the site is still blocked.
    bool isHinted = false;

    bool operator==(const ProtectionSiteRow &) const = default;
};

/// The sites that were blocked on this computer, today or in the last seven days, and the way to allow one.
class ProtectionSitesModel : public ProtectionPageModel {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(bool week MEMBER week_ WRITE setWeek NOTIFY changed)
    Q_PROPERTY(QAbstractListModel *sites READ sites CONSTANT)
    Q_PROPERTY(bool isEmpty READ isEmpty NOTIFY changed)
    Q_PROPERTY(bool canAllow READ canAllow NOTIFY changed)
    Q_PROPERTY(bool canClear READ canClear NOTIFY changed)
    Q_PROPERTY(bool confirmsClearing MEMBER confirmsClearing_ NOTIFY confirmsClearingChanged)

public:
    ProtectionSitesModel() { makeRows(); }

    void setWeek(bool week);
    RowList *sites() { return &sites_; }
    bool isEmpty() const { return sites_.rows().isEmpty(); }
    bool canAllow() const { return !protection.exceptionBusy(); }
    bool canClear() const { return !protection.blockedSites().isEmpty(); }

    Q_INVOKABLE void allow(const QString &id, const QString &domain);
    /// Says why the site can't be allowed, or stops saying so.
    Q_INVOKABLE void pressLock(const QString &id);
    Q_INVOKABLE void clear() { protection.clearBlockedSites(); }

Q_SIGNALS:
    void confirmsClearingChanged();

private:
    void makeRows() override;
    void comeBack() override { protection.readBlockedSites(); }
    void setHint(const QString &id, const QString &text);

    bool week_ = false;
    bool confirmsClearing_ = false;
    QString hintedId_;
    QString hint_;
    RowList sites_;
    TaskOwner tasks_;
};
