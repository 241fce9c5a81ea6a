#pragma once

#include "TAVIONE/protection/ProtectionPageModel.h"
#include "TAVIONE/protection/SafariBlockerModel.h"
#include "TAVIUIKit/forms/RowList.h"

struct ProtectionBlockerRow {
    Q_GADGET
    QML_VALUE_TYPE(protectionBlockerRow)
    Q_PROPERTY(int blocker MEMBER blocker CONSTANT)
    Q_PROPERTY(QString color MEMBER color CONSTANT)
    Q_PROPERTY(QString symbol MEMBER symbol CONSTANT)
    Q_PROPERTY(QString title MEMBER title CONSTANT)
    Q_PROPERTY(QString detail MEMBER detail CONSTANT)
    Q_PROPERTY(bool isOn MEMBER isOn CONSTANT)

public:
    int blocker = 0;
    /// The name of a colour of ProtectionPalette.
    QString color;
    QString symbol;
    QString title;
    /// Says whether the list is on or off; empty until the browser has been asked.
    QString detail;
    bool isOn = false;

    bool operator==(const ProtectionBlockerRow &) const = default;
};

/// The content blocker's page: how it stands, and a switch for each of its lists.
class ProtectionSafariModel : public ProtectionPageModel {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(bool failed READ failed NOTIFY changed)
    Q_PROPERTY(bool busy READ busy NOTIFY changed)
    Q_PROPERTY(bool bothOn READ bothOn NOTIFY changed)
    Q_PROPERTY(QString title READ title NOTIFY changed)
    Q_PROPERTY(QString detail READ detail NOTIFY changed)
    Q_PROPERTY(QAbstractListModel *blockers READ blockers CONSTANT)
    /// When the rules were last written; empty while both lists are off.
    Q_PROPERTY(QString updated READ updated NOTIFY changed)

public:
    ProtectionSafariModel();

    bool failed() const { return safari_.failed(); }
    bool busy() const { return safari_.busy(); }
    bool bothOn() const { return countOn() == 2; }
    QString title() const;
    QString detail() const;
    RowList *blockers() { return &blockers_; }
    QString updated() const;

    Q_INVOKABLE void setOn(int blocker, bool on) { safari_.setEnabled(SafariBlockerModel::Blocker(blocker), on); }
    Q_INVOKABLE void retry() { safari_.refresh(true); }

private:
    void makeRows() override;
    void comeBack() override { safari_.refresh(false); }
    int countOn() const;
    int countBlocking() const;

    SafariBlockerModel &safari_ = SafariBlockerModel::shared();
    RowList blockers_;
};
