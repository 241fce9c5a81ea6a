import QtQuick
import QtQuick.Layouts
import TAVIUIKit

Ground {
    width: 560

    GroupedForm {
        Layout.fillWidth: true
        padding: 0

        FormSection { TaviThemeRow {} }
        FormSection {
            header: "Connection"
            footer: "Connects by itself when the application starts."
            SwitchRow { text: "Connect automatically"; value: true }
            SwitchRow { text: "Start at login"; detail: "The icon appears when you sign in to the computer." }
            SwitchRow { text: "Not now"; enabled: false }
            FormRow { text: "Protocol"; valueText: "TrustZuriru" }
            ActionRow { text: "Update server lists"; symbol: "arrow.triangle.2.circlepath" }
            ActionRow { text: "Update server lists"; symbol: "arrow.triangle.2.circlepath"; busy: true }
        }
        FormSection {
            header: "Permissions"
            ActionRow { text: "VPN configuration"; symbol: "network.badge.shield.half.filled"; valueText: "Granted"; valueColor: Theme.positiveText }
            ActionRow { text: "Notifications"; symbol: "bell.badge"; valueText: "Not allowed"; valueColor: Theme.errorAccent; focus: true }
        }
        FormSection {
            ActionRow { text: "Language"; symbol: "globe"; valueText: "English"; mark: "chevron.right" }
            ActionRow { text: "Legal"; symbol: "doc.text.fill"; mark: "chevron.right" }
            ActionRow { text: "Help with connecting"; symbol: "questionmark.circle"; mark: "arrow.up.right" }
            ActionRow { text: "Unavailable"; symbol: "bell.fill"; mark: "chevron.right"; enabled: false }
            ActionRow { text: "Delete the account"; symbol: "trash"; destructive: true }
        }
        FormSection {
            header: "Profile"
            EditableRow { text: "Name"; valueText: "Someone" }
            EditableRow { text: "Email"; value: "someone@example.com"; editing: true }
            EditableRow { text: "Email"; value: "someone@example.com"; editing: true; busy: true }
            FormRow { text: "Germany"; detail: "Frankfurt"; leading: Flag { country: "DE" }
                badges: Badge { text: "New" }
                mark: "checkmark.circle.fill"; markColor: Theme.positiveText }
            ActionRow { text: "Netherlands"; detail: "Full at the moment"; dimmed: true; leading: Flag { country: "NL" } }
        }
        FormSection {
            header: "Linked accounts"
            footer: "Synchronising with the service"
            footerBusy: true
            FormRow {
                text: "Google"; detail: "someone@example.com"; symbol: "g.circle.fill"; symbolColor: Theme.errorAccent
                mark: "checkmark.circle.fill"; markColor: Theme.positiveText
            }
            FormRow {
                text: "Email and password"; detail: "Not linked"; detailColor: Theme.warningAccent; symbol: "envelope.fill"
                ActionButton { text: "Link"; size: 26 }
            }
            FormRow {
                text: "A title that is so long that it needs a second line, as in some languages"
                detail: "And a remark below it that needs more than one line as well, because it explains at length."
                valueText: "Some value"
            }
        }
    }
}
