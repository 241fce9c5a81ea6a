import QtQuick
import TAVIONE
import TAVIUIKit

/// Why the VPN needs the person's permission, before the VPN service asks for it.
FocusScope {
    id: view

    focus: true
    Accessible.role: Accessible.AlertMessage
    Accessible.name: `${localized("vpn_gate_title")}\n${localized("vpn_gate_body_mac")}\n${viewModel.problem}`
    Keys.onReturnPressed: event => { if (button.enabled) button.pressBy(event) }
    Keys.onEnterPressed: event => { if (button.enabled) button.pressBy(event) }
    Keys.onSpacePressed: event => { if (button.enabled) button.pressBy(event) }

    VPNPermissionGateModel { id: viewModel }

    CentredColumn {
        anchors { left: parent.left; right: parent.right; top: parent.top; bottom: button.top; bottomMargin: 8 }
        PardixHeroView { height: Math.max(120, Math.min(0.34 * view.height, 220)) }
        CentredLabel { text: localized("vpn_gate_title"); font.pixelSize: 24; font.weight: Font.Bold }
        CentredLabel { text: localized("vpn_gate_body_mac"); style: Label.Title3; color: Qt.alpha(Theme.primaryText, 0.7) }
        CentredLabel {
            visible: text
            text: viewModel.problem
            style: Label.Title3
            color: Theme.warningAccent
        }
    }
    GoOnButton {
        id: button
        anchors { left: parent.left; right: parent.right; bottom: parent.bottom; margins: 20; bottomMargin: 28 }
        busy: viewModel.asking
        text: localized("vpn_gate_agree")
        onClicked: viewModel.agree()
    }
}
