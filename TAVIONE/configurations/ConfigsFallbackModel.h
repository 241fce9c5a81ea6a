#pragma once

#include "Platform/tasks/TaskOwner.h"

#include <QtQml/qqmlregistration.h>

/// Offers repair and support when there is no configuration to list. A repair outlives its screen: the next screen
/// shows it while it runs, but not the result of one that has already ended.
class ConfigsFallbackModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(bool isRepairing READ isRepairing NOTIFY changed)
    Q_PROPERTY(bool isClearingCache READ isClearingCache NOTIFY changed)
    /// Whether any repair has failed since this model was made.
    Q_PROPERTY(bool repairFailed MEMBER repairFailed_ NOTIFY changed)
    Q_PROPERTY(QString resultAlert MEMBER resultAlert_ NOTIFY changed)
    /// Counts the successful repairs; the screen loads the configurations again after each.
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
