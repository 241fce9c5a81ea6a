import QtQuick
import TAVIONE
import TAVIUIKit

/// The person's switches for the tiles of CabinetLinksSection.
FormSection {
    visible: CabinetLinksSettings.siteEnabledByServer || CabinetLinksSettings.telegramEnabledByServer
    header: localized("cabinet_links_settings_title")

    SwitchRow {
        visible: CabinetLinksSettings.siteEnabledByServer
        text: localized("cabinet_links_setting_site")
        symbol: "person.crop.circle"
        value: CabinetLinksSettings.userSite
        onEdited: value => CabinetLinksSettings.userSite = value
    }
    SwitchRow {
        visible: CabinetLinksSettings.telegramEnabledByServer
        text: localized("cabinet_links_setting_telegram")
        symbol: "paperplane.fill"
        value: CabinetLinksSettings.userTelegram
        onEdited: value => CabinetLinksSettings.userTelegram = value
    }
}
