/*
 * Connects the general tab's switches with what they control: two are stored in Defaults, the
 * third belongs to VPNManager. The getters read the source anew at each call, so no copy can go
 * stale here, and each setter ends with changed() to make the page read again. Switching the start
 * at login off takes auto-connect with it, and auto-connect going off stands an idle VPN down. The
 * page lists are built on demand, the links come from the brand.
 */
#include "TAVIONE/settings/GeneralSettingsModel.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/desktop/LoginItem.h"
#include "Platform/texts/Texts.h"
#include "TAVICore/brand/BrandConfig.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/shell/Interface.h"
#include "TAVIONE/shell/MacWindowManager.h"

static constexpr auto autoConnectKey = "autoConnect";
static constexpr auto startAtLoginKey = "startAtLogin";

/// False when there is a connection, or one on its way: that is left alone.
static bool standDownIfIdle(const QString &reason)
{
    auto &manager = VPNManager::shared();
    if (manager.status->state != VPNStatus::disconnected)
        return false;
    manager.standDownVPN(reason);
    return true;
}

GeneralSettingsModel::GeneralSettingsModel()
{
    autoReconnect_ = VPNManager::shared().autoReconnectEnabled.observe([this](bool) { Q_EMIT changed(); });
    // The texts in the page lists are translated when the lists are built, so a new language must
    // make the page fetch them again.
    language_ = Texts::shared().language.observe([this](const QString &) { Q_EMIT sheetsChanged(); },
                                                 Published<QString>::SkipFirst);
}

bool GeneralSettingsModel::autoConnect()
{
    return Defaults::standard().get(autoConnectKey, false);
}

bool GeneralSettingsModel::autoReconnect()
{
    return VPNManager::shared().autoReconnectEnabled;
}

bool GeneralSettingsModel::startAtLogin()
{
    return Defaults::standard().get(startAtLoginKey, false);
}

void GeneralSettingsModel::setAutoConnect(bool on)
{
    Defaults::standard().set(autoConnectKey, on);
    // The value is stored whatever the VPN is doing. Only switching off touches the VPN, and in
    // any state but disconnected it merely writes the log line.
    if (!on && !standDownIfIdle("autoconnect_toggle_off"))
        AppLogger::vpn.info("Auto-connect switched off while the tunnel is alive — the connection is left alone");
    Q_EMIT changed();
}

void GeneralSettingsModel::setAutoReconnect(bool on)
{
    VPNManager::shared().setAutoReconnectEnabled(on);
    Q_EMIT changed();
}

void GeneralSettingsModel::setStartAtLogin(bool on)
{
    auto &item = LoginItem::shared();
    if (!item.setEnabled(on))
        AppLogger::app.error("Failed to update login item: %@", item.path());
    // Stores what the login item now is, not what was asked for: if it could not be removed,
    // startAtLogin() stays true and the next step leaves auto-connect alone.
    Defaults::standard().set(startAtLoginKey, item.isEnabled());
    // Auto-connect depends on the start at login, so it goes off too. With both on before, both
    // are false afterwards, and canChangeAutoConnect() then keeps auto-connect from being switched
    // on alone.
    if (!on && !startAtLogin() && autoConnect()) {
        standDownIfIdle("start_at_login_off");
        setAutoConnect(false);
    }
    Q_EMIT changed();
}

QList<SettingsPage> GeneralSettingsModel::sheets()
{
    return {
        {"language", localized("language_title"), "globe", pageURL("LanguageSelectorView")},
        {"legal", localized("legal_section"), "doc.text.fill", pageURL("LegalMenuView")},
        {"speedTestHistory", localized("speed_test_history"), "chart.bar.fill", pageURL("SpeedTestHistoryView")},
        {"statistics", localized("statistics"), "chart.line.uptrend.xyaxis", pageURL("StatisticsView")},
        {"notificationHistory", localized("notification_history"), "bell.fill", pageURL("NotificationHistoryView")},
    };
}

QList<SettingsPage> GeneralSettingsModel::tools()
{
    QList<SettingsPage> tools{
        {"diagnostics", localized("diag_title"), "stethoscope", pageURL("ConnectionDiagnosticsView")}};
    if (BrandConfig::current().qrEnabled)
        tools << SettingsPage{"enterCode", localized("merge_enter_code"), "ticket", pageURL("QRCodeScannerView")};
    return tools;
}

QString GeneralSettingsModel::helpLink()
{
    return BrandConfig::current().supportURL.toString(QUrl::FullyEncoded);
}

QString GeneralSettingsModel::channelLink()
{
    return BrandConfig::current().telegramURL.toString(QUrl::FullyEncoded);
}

QString GeneralSettingsModel::protocolName()
{
    return BrandConfig::current().vpnProfileName;
}

void GeneralSettingsModel::showWelcomeGuide() const
{
    MacWindowManager::shared().showOnboardingWindow();
}
