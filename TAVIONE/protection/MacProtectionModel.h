#pragma once

#include "TAVICore/account/AccountEpoch.h"
#include "TAVIONE/protection/ProtectionPageModel.h"

/// The protection's tab: which pages are open, and the toast above them. It keeps the state fresh while it is seen.
class MacProtectionModel : public ProtectionPageModel {
    Q_OBJECT
    QML_ELEMENT
    /// The open pages, as values of ProtectionRoute; empty for the main screen.
    Q_PROPERTY(QVariantList path MEMBER path_ NOTIFY pathChanged)
    Q_PROPERTY(QVariant toast READ toast NOTIFY changed)
    /// False when the tunnel says that its filter doesn't work.
    Q_PROPERTY(bool filterActive MEMBER filterActive_ NOTIFY changed)

public:
    MacProtectionModel();

    QVariant toast() const;
    Q_INVOKABLE void undo() { protection.undoToast(); }
    Q_INVOKABLE void open(int route);
    Q_INVOKABLE void back();

Q_SIGNALS:
    void pathChanged();

private:
    void makeRows() override;
    void comeBack() override;
    void look();

    QVariantList path_;
    bool filterActive_ = true;
    QString loadedOn_;
    AccountEpoch loadedFor_;
    Observation status_;
    Timer looking_;
};
