/*
 * Decides which settings tab shows. A request comes by one of two routes: stored in Defaults,
 * where the constructor takes it, or as an OpenSettingsTab message while the model lives. Both end
 * in select(), which checks the name against tabs(), reports the screen and emits changed().
 */
#include "TAVIONE/settings/MacSettingsModel.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/texts/Texts.h"
#include "TAVICore/brand/BrandConfig.h"
#include "TAVICore/events/Telemetry.h"
#include "TAVIONE/shell/AppMessages.h"
#include "TAVIONE/shell/Interface.h"

namespace {

// Reading also removes the request, so it counts once: without a new one, the next model gets an
// empty string and opens on the general tab.
QString takePendingTab()
{
    constexpr auto key = "pendingSettingsTab";
    const auto tab = Defaults::standard().get(key, QString());
    Defaults::standard().remove(key);
    return tab;
}

// For example, "profiles" becomes "configs", "account" stays as it is, and "general" becomes
// "settings_general".
QString screenName(const QString &tab)
{
    if (tab == "profiles")
        return "configs";
    return tab == "account" ? tab : "settings_" + tab;
}

} // namespace

MacSettingsModel::MacSettingsModel()
{
    select(takePendingTab());
    request_ = observe<OpenSettingsTab>([this](const OpenSettingsTab &request) {
        // The sender may have stored the tab as well. That copy is dropped, or the next model
        // would open on an old request.
        takePendingTab();
        select(request.tab);
    });
    language_ = Texts::shared().language.observe([this](const QString &) { Q_EMIT tabsChanged(); },
                                                 Published<QString>::SkipFirst);
}

QList<SettingsPage> MacSettingsModel::tabs()
{
    QList<SettingsPage> tabs{
        {"general", localized("general_tab"), "gear", pageURL("GeneralSettingsTab")},
        {"protection", localized("tab_protection"), "checkmark.shield.fill", pageURL("MacProtectionView")},
        {"statistics", localized("statistics"), "chart.line.uptrend.xyaxis", pageURL("StatisticsView")},
        {"bypass", localized("bypass_title"), "arrow.triangle.branch", pageURL("BypassSettingsView")},
        {"profiles", localized("profiles_tab"), "list.bullet.rectangle", pageURL("MacProfilesView")},
        {"server", localized("server_tab"), "globe", pageURL("MacServerView")},
        {"account", localized("account_tab"), "person.circle", pageURL("MacAccountView")},
        {"merge", localized("merge_tab"), "person.2.badge.key.fill", pageURL("MacAccountMergeView")},
        {"chat", localized("ai_chat_title_bar"), "bubble.left.and.bubble.right", pageURL("MacSupportChatView")},
        {"about", localized("about_tab"), "info.circle", pageURL("AboutSettingsTab")},
    };
    if (!BrandConfig::current().aiChatEnabled)
        tabs.removeIf([](const SettingsPage &tab) { return tab.value == "chat"; });
    return tabs;
}

void MacSettingsModel::select(const QString &tab)
{
    const auto all = tabs();
    const auto found = std::ranges::find(all, tab, &SettingsPage::value);
    // An unknown name, an empty one, or "chat" where the brand has it off falls back to the first
    // tab, so "general" must stay first.
    selected_ = found == all.end() ? all.first().value : tab;
    Telemetry::screen(screenName(selected_));
    Q_EMIT changed();
}
