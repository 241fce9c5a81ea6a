#pragma once

#include "Platform/time/Clock.h"
#include "Platform/values/Observation.h"
#include "TAVIONE/bypass/SiteIconSource.h"
#include "TAVIUIKit/forms/RowList.h"

class BypassSettingsManager;

struct BypassRow {
    Q_GADGET
    QML_VALUE_TYPE(bypassRow)
    Q_PROPERTY(int kind MEMBER kind CONSTANT)
    Q_PROPERTY(QString id MEMBER id CONSTANT)
    Q_PROPERTY(QString text MEMBER text CONSTANT)
    Q_PROPERTY(QString detail MEMBER detail CONSTANT)
    Q_PROPERTY(bool isOn MEMBER isOn CONSTANT)
    Q_PROPERTY(SiteIconSource icon MEMBER icon CONSTANT)
    Q_PROPERTY(QString footer MEMBER footer CONSTANT)

public:
    /// A BypassSettingsModel::Kind.
    int kind = 0;
    QString id;
    QString text;
    QString detail;
    bool isOn = false;
    SiteIconSource icon;
    /// The footer of the row's section.
    QString footer;

    bool operator==(const BypassRow &) const = default;
};

/// The editor of what goes past the tunnel. Each change goes to BypassSettingsManager at once.
class BypassSettingsModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QAbstractListModel *rows READ rows CONSTANT)
    Q_PROPERTY(Face face READ face NOTIFY changed)
    Q_PROPERTY(bool isSyncing READ isSyncing NOTIFY changed)
    Q_PROPERTY(QString newDomain MEMBER newDomain_ WRITE setNewDomain NOTIFY changed)
    Q_PROPERTY(SiteIconSource typedIcon MEMBER typedIcon_ NOTIFY changed)
    Q_PROPERTY(bool canAdd READ canAdd NOTIFY changed)
    /// Why the last domain was not added, and what the service has refused; empty when all is well.
    Q_PROPERTY(QString problems READ problems NOTIFY changed)
    /// Whether to show the notice that a change counts only from the next connect.
    Q_PROPERTY(bool showsNotice MEMBER showsNotice_ NOTIFY changed)

public:
    enum Kind { Enable, Zone, NoZones, Domain, NewDomain, Site };
    Q_ENUM(Kind)
    /// What the page shows: the editor, or why nothing can be edited.
    enum Face { Editor, SignedOut, Loading, Unreadable };
    Q_ENUM(Face)

    BypassSettingsModel();

    QAbstractListModel *rows() { return &rows_; }
    Face face() const;
    bool isSyncing() const;
    void setNewDomain(const QString &text);
    bool canAdd() const { return !newDomain_.trimmed().isEmpty(); }
    QString problems() const;

    Q_INVOKABLE void refresh();
    Q_INVOKABLE void toggle(int kind, const QString &id);
    Q_INVOKABLE void add();
    Q_INVOKABLE void remove(const QString &domain);

Q_SIGNALS:
    void changed();

private:
    void rebuild();
    void showNoticeIfActive();

    BypassSettingsManager &manager_;
    RowList rows_;
    QString newDomain_;
    QString errorKey_;
    SiteIconSource typedIcon_;
    bool showsNotice_ = false;
    Timer typingPause_;
    Timer notice_;
    Observation language_, account_;
};
