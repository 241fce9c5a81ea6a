import QtQuick
import QtQuick.Layouts
import TAVIONE
import TAVIUIKit

/// The first window of a new installation: what is collected, to agree to.
FocusScope {
    focus: true
    Theme.dark: true
    Accessible.role: Accessible.AlertMessage
    Accessible.name: summary.words

    MacConsentModel { id: viewModel }

    MacOnboardingBackground { anchors.fill: parent }
    CentredColumn {
        anchors { left: parent.left; right: parent.right; top: parent.top; bottom: buttons.top; bottomMargin: 8 }
        ConsentSummary {
            id: summary
            visible: !viewModel.showDeclined
            title: localized("consent_title")
            detail: localized("consent_subtitle")
            points: [localized("consent_item1"), localized("consent_item2"), localized("consent_item3"),
                localized("consent_item4"), localized("consent_item5")]
            note: localized("consent_note")
        }
        Column {
            width: parent.width
            visible: viewModel.showDeclined
            spacing: 12
            Accessible.role: Accessible.Notification
            Accessible.name: localized("consent_required_title")
            Symbol {
                anchors.horizontalCenter: parent.horizontalCenter
                name: "checkmark.shield"
                size: 48
                color: Theme.successAccent
            }
            CentredLabel { text: localized("consent_required_title"); style: Label.Title; font.weight: Font.Bold }
            CentredLabel { text: localized("consent_required_body"); color: Qt.alpha(Theme.primaryText, 0.7) }
        }
    }
    RowLayout {
        id: buttons
        anchors { left: parent.left; right: parent.right; bottom: parent.bottom; margins: 32; bottomMargin: 24 }
        spacing: 12
        ActionButton {
            Layout.fillWidth: true
            visible: !viewModel.showDeclined
            size: 44
            text: localized("consent_decline")
            onClicked: viewModel.decline()
        }
        GoOnButton {
            Layout.preferredWidth: Math.max(implicitWidth, (buttons.width - buttons.spacing) / 2)
            visible: !viewModel.showDeclined
            text: localized("consent_agree")
            onClicked: viewModel.agree()
        }
        GoOnButton {
            Layout.fillWidth: true
            visible: viewModel.showDeclined
            focus: visible
            text: localized("consent_required_ok")
            onClicked: viewModel.reconsider()
        }
    }
}
