#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/time/Clock.h"
#include "Platform/values/Observation.h"
#include "TAVIUIKit/UIKit.h"

struct CabinetLinksConfig;

/// The links to the account on the web and to the messenger's channel: each shows when the service allows it and the
/// person wants it. What the service said last is kept in the defaults.
class CabinetLinksSettings : public QObject {
    Q_OBJECT
    Q_PROPERTY(bool siteEnabledByServer READ siteEnabledByServer NOTIFY changed)
    Q_PROPERTY(bool telegramEnabledByServer READ telegramEnabledByServer NOTIFY changed)
    Q_PROPERTY(bool userSite READ userSite WRITE setUserSite NOTIFY changed)
    Q_PROPERTY(bool userTelegram READ userTelegram WRITE setUserTelegram NOTIFY changed)
    Q_PROPERTY(bool showsSite READ showsSite NOTIFY changed)
    Q_PROPERTY(bool showsTelegram READ showsTelegram NOTIFY changed)
    Q_PROPERTY(QString siteTitle READ siteTitle NOTIFY changed)
    Q_PROPERTY(QString telegramTitle READ telegramTitle NOTIFY changed)

public:
    static CabinetLinksSettings &shared();
    CabinetLinksSettings();

    bool siteEnabledByServer() const;
    bool telegramEnabledByServer() const;
    bool userSite() const;
    bool userTelegram() const;
    void setUserSite(bool wanted);
    void setUserTelegram(bool wanted);
    bool showsSite() const { return siteEnabledByServer() && userSite(); }
    bool showsTelegram() const { return telegramEnabledByServer() && userTelegram(); }
    QString siteTitle() const;
    QString telegramTitle() const;

    /// Asks the service, unless that was done less than `minInterval` ago.
    void refresh(Seconds minInterval);
    void apply(const CabinetLinksConfig &config);

    Q_INVOKABLE void appear() { refresh(60s); }
    Q_INVOKABLE void openSite();
    Q_INVOKABLE void openTelegram() const;

Q_SIGNALS:
    void changed();

private:
    std::optional<Seconds> lastFetchAt_;
    Timer poll_;
    Observation activation_, language_;
    TaskOwner tasks_;
};

struct CabinetLinksSettingsInMarkup {
    Q_GADGET
    QML_FOREIGN(CabinetLinksSettings)
    QML_NAMED_ELEMENT(CabinetLinksSettings)
    QML_SINGLETON

public:
    static CabinetLinksSettings *create(QQmlEngine *, QJSEngine *) { return sharedWithMarkup<CabinetLinksSettings>(); }
};
