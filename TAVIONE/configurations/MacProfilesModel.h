/*
 * Declares the tab's model and the row type it hands to QML. The state of the list lives in
 * configs_, and most readers ask it directly; rows_ is only its form for display, made anew at
 * each change. The import has its own state here, and all of it is announced through the one
 * signal, changed.
 */
#pragma once

#include "Platform/values/Observation.h"
#include "TAVIONE/configurations/ConfigsViewModel.h"
#include "TAVIUIKit/forms/RowList.h"

#include <QtQml/qqmlregistration.h>

struct ProfileRow {
    Q_GADGET
    QML_VALUE_TYPE(profileRow)
    Q_PROPERTY(QString id MEMBER id CONSTANT)
    Q_PROPERTY(QString name MEMBER name CONSTANT)
    Q_PROPERTY(QString detail MEMBER detail CONSTANT)
    Q_PROPERTY(QString latency MEMBER latency CONSTANT)
    Q_PROPERTY(bool isChosen MEMBER isChosen CONSTANT)
    Q_PROPERTY(bool canBeChosen MEMBER canBeChosen CONSTANT)
    Q_PROPERTY(bool canMeasure MEMBER canMeasure CONSTANT)
    Q_PROPERTY(bool isDeletable MEMBER isDeletable CONSTANT)

public:
    // The configuration's id, which the screen hands back to choose and remove.
    QString id;
    QString name;
    // Server type, features and protocol names, joined by " · " without the empty ones.
    QString detail;
    /// The latency is empty until it has been measured.
    QString latency;
    bool isChosen = false;
    bool canBeChosen = false;
    // True with at least one protocol, since latencies are looked up by protocol.
    bool canMeasure = false;
    bool isDeletable = false;

    // Compares the latency too, so a row with a new measurement differs from its earlier self.
    bool operator==(const ProfileRow &) const = default;
};

/// The tab of the configurations: their list, the choice among them, the account's usage, and the import of further
/// ones.
class MacProfilesModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QAbstractListModel *rows READ rows CONSTANT)
    Q_PROPERTY(bool isEmpty READ isEmpty NOTIFY changed)
    /// Whether more than one row can be chosen.
    Q_PROPERTY(bool offersChoice READ offersChoice NOTIFY changed)
    /// Whether there are links that can't be.
    Q_PROPERTY(bool hasPasted READ hasPasted NOTIFY changed)
    Q_PROPERTY(bool isLoading READ isLoading NOTIFY changed)
    Q_PROPERTY(QString errorMessage READ errorMessage NOTIFY changed)
    Q_PROPERTY(bool isMeasuring READ isMeasuring NOTIFY changed)
    /// The traffic texts are empty while the usage is unknown.
    Q_PROPERTY(QString trafficToday READ trafficToday NOTIFY changed)
    Q_PROPERTY(QString trafficInAll READ trafficInAll NOTIFY changed)
    Q_PROPERTY(QString pasted MEMBER pasted_ NOTIFY changed)
    Q_PROPERTY(bool canImport READ canImport NOTIFY changed)
    Q_PROPERTY(bool isImporting MEMBER isImporting_ NOTIFY changed)
    Q_PROPERTY(QString importError MEMBER importError_ NOTIFY changed)

public:
    MacProfilesModel();

    // Points into this object, so it is valid only as long as the model lives.
    QAbstractListModel *rows() { return &rows_; }
    bool isEmpty() const { return configs_.configs().isEmpty(); }
    bool offersChoice() const { return std::ranges::count_if(configs_.configs(), &VPNConfig::canBeChosen) > 1; }
    // An empty list gives false, because all_of holds for no elements.
    bool hasPasted() const { return !std::ranges::all_of(configs_.configs(), &VPNConfig::canBeChosen); }
    bool isLoading() const { return configs_.isLoading(); }
    QString errorMessage() const;
    bool isMeasuring() const { return configs_.isPingRunning(); }
    QString trafficToday() const;
    QString trafficInAll() const;
    // Blank text counts as nothing to import.
    bool canImport() const { return !isImporting_ && !pasted_.trimmed().isEmpty(); }

    Q_INVOKABLE void setOnScreen(bool onScreen);
    Q_INVOKABLE void reload() { configs_.loadConfigs(); }
    // Measures once per protocol, not per row, so rows with the same protocol show the same
    // latency.
    Q_INVOKABLE void measure() { configs_.measurePings(); }
    Q_INVOKABLE void choose(const QString &id);
    // For the row of pasted links this removes every one of them.
    Q_INVOKABLE void remove(const QString &id) { configs_.deleteConfig(id); }
    Q_INVOKABLE void importPasted();

Q_SIGNALS:
    void changed();

private:
    void rebuild();
    Task<> follow(Task<> import);

    ConfigsViewModel configs_;
    RowList rows_;
    QString pasted_;
    bool isImporting_ = false;
    // Emptied when the next import starts.
    QString importError_;
    // The callback captures this model, and being declared after configs_ it is destroyed before
    // the list it reloads.
    Observation language_;
    // Declared last and so destroyed first, while the members that follow writes still exist.
    TaskOwner tasks_;
};
