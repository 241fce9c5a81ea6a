#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/values/Observation.h"
#include "TAVIUIKit/forms/RowList.h"

#include <QtQml/qqmlregistration.h>

/// The picker of locations: its rows, which of them is the current one, and what a click on one does.
class VPNLocationModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    /// LocationRows, by continent.
    Q_PROPERTY(QAbstractListModel *rows READ rows CONSTANT)
    Q_PROPERTY(bool isEmpty READ isEmpty NOTIFY changed)
    Q_PROPERTY(bool isLoading READ isLoading NOTIFY changed)
    Q_PROPERTY(QString errorMessage READ errorMessage NOTIFY changed)
    /// The index of the current location's row; -1 when there is none.
    Q_PROPERTY(int current MEMBER current_ NOTIFY changed)
    /// The progress of a switch to the current location; empty when none is under way.
    Q_PROPERTY(QString switchText READ switchText NOTIFY changed)
    Q_PROPERTY(bool isOffline READ isOffline NOTIFY changed)
    Q_PROPERTY(bool showsAlert MEMBER showsAlert_ NOTIFY changed)
    Q_PROPERTY(QString alertTitle MEMBER alertTitle_ NOTIFY changed)
    Q_PROPERTY(QString alertText MEMBER alertText_ NOTIFY changed)
    /// Whether the picker is on screen. The list is kept fresh only then.
    Q_PROPERTY(bool shown READ isShown WRITE setShown NOTIFY changed)

public:
    VPNLocationModel();

    RowList *rows() { return &rows_; }
    bool isEmpty() const { return rows_.rows().isEmpty(); }
    static bool isLoading();
    static QString errorMessage();
    static QString switchText();
    static bool isOffline();
    bool isShown() const { return isShown_; }
    void setShown(bool shown);

    Q_INVOKABLE void choose(const QString &group);
    Q_INVOKABLE void reload();

Q_SIGNALS:
    void changed();

private:
    void listChanged();
    void findCurrent();
    void tellAssigned();
    void alert(const QString &title, const QString &text);

    RowList rows_;
    int current_ = -1;
    bool showsAlert_ = false;
    QString alertTitle_;
    QString alertText_;
    bool isShown_ = false;
    std::vector<Observation> observations_;
    TaskOwner tasks_;
};
