#pragma once

#include "Platform/tasks/TaskOwner.h"

#include <QtQml/qqmlregistration.h>

/// The ways out where there is no configuration to list. A repair outlives its screen: the next one shows it as
/// running, but tells of none that has ended before.
class ConfigsFallbackModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(bool isRepairing READ isRepairing NOTIFY changed)
    Q_PROPERTY(bool isClearingCache READ isClearingCache NOTIFY changed)
    /// Once, at any time.
    Q_PROPERTY(bool repairFailed MEMBER repairFailed_ NOTIFY changed)
    Q_PROPERTY(QString resultAlert MEMBER resultAlert_ NOTIFY changed)
    /// Rises with each success, after which the configurations are to be loaded again.
    Q_PROPERTY(int successes MEMBER successes_ NOTIFY changed)
    Q_PROPERTY(bool showContactSupport MEMBER showContactSupport_ NOTIFY changed)
    Q_PROPERTY(QString telegramURL READ telegramURL CONSTANT)
    Q_PROPERTY(QString websiteHelpURL READ websiteHelpURL CONSTANT)

public:
    ConfigsFallbackModel();

    bool isRepairing() const;
    bool isClearingCache() const;
    static QString telegramURL();
    static QString websiteHelpURL();
    Q_INVOKABLE void repair(bool clearsCache);

Q_SIGNALS:
    void changed();

private:
    Task<> follow();

    bool isBusy_ = false;
    bool repairFailed_ = false;
    QString resultAlert_;
    int successes_ = 0;
    bool showContactSupport_ = false;
    TaskOwner tasks_;
};
