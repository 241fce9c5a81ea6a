#pragma once

#include "TAVIONE/protection/ProtectionPageModel.h"
#include "TAVIUIKit/forms/RowList.h"

struct ProtectionCategoryRow {
    Q_GADGET
    QML_VALUE_TYPE(protectionCategoryRow)
    Q_PROPERTY(int kind MEMBER kind CONSTANT)
    Q_PROPERTY(QString color MEMBER color CONSTANT)
    Q_PROPERTY(QString symbol MEMBER symbol CONSTANT)
    Q_PROPERTY(QString title MEMBER title CONSTANT)
    Q_PROPERTY(QString detail MEMBER detail CONSTANT)
    Q_PROPERTY(bool isOn MEMBER isOn CONSTANT)
    Q_PROPERTY(bool isPending MEMBER isPending CONSTANT)
    Q_PROPERTY(QString today MEMBER today CONSTANT)
    Q_PROPERTY(QString total MEMBER total CONSTANT)
    Q_PROPERTY(QVariantList week MEMBER week CONSTANT)

public:
    int kind = 0;
    /// The name of a colour of ProtectionPalette.
    QString color;
    QString symbol;
    QString title;
    QString detail;
    bool isOn = false;
    /// Whether the category is switched on but doesn't filter yet.
    bool isPending = false;
    QString today;
    QString total;
    QVariantList week;

    bool operator==(const ProtectionCategoryRow &) const = default;
};

/// The main screen of the protection: whether it works, and each category with its switch and its counts.
class ProtectionContentModel : public ProtectionPageModel {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(bool filterActive MEMBER filterActive_ WRITE setFilterActive)
    Q_PROPERTY(ProtectionContentModel::Phase phase READ phase NOTIFY changed)
    Q_PROPERTY(QString title READ title NOTIFY changed)
    Q_PROPERTY(QString detail READ detail NOTIFY changed)
    Q_PROPERTY(bool showsNote READ showsNote NOTIFY changed)
    /// Whether it is known how the switches stand.
    Q_PROPERTY(bool showsSwitches READ showsSwitches NOTIFY changed)
    Q_PROPERTY(bool showsSettings READ showsSettings NOTIFY changed)
    Q_PROPERTY(QAbstractListModel *categories READ categories CONSTANT)
    Q_PROPERTY(QStringList dayLabels MEMBER dayLabels_ NOTIFY changed)

public:
    enum Phase { Loading, Unreadable, Unavailable, VpnOff, Failed, Off, On };
    Q_ENUM(Phase)

    ProtectionContentModel();

    void setFilterActive(bool isActive);
    Phase phase() const;
    QString title() const;
    QString detail() const;
    bool showsNote() const { return phase() == Off || phase() == On; }
    bool showsSwitches() const { return protection.state().has_value(); }
    bool showsSettings() const { return protection.showsV2(); }
    RowList *categories() { return &categories_; }

    Q_INVOKABLE void setKind(int kind, bool on) { protection.toggle(DNSProtectionCategory(kind), on); }
    Q_INVOKABLE void retry() { protection.load(); }

private:
    void makeRows() override;
    ProtectionCategoryRow rowOf(DNSProtectionCategory kind, const QList<DNSProtectionDay> &days) const;
    QStringList modes() const;

    bool filterActive_ = true;
    RowList categories_;
    QStringList dayLabels_;
    Observation status_;
};
