import QtQuick
import QtQuick.Layouts
import TAVIONE
import TAVIUIKit

/// Says whether the protection works. It has room for two lines of `detail`, and so keeps its height.
ProtectionCard {
    id: card

    /// A phase of ProtectionContentModel.
    property int phase
    property string title
    property string detail
    readonly property bool isOn: phase === ProtectionContentModel.On
    readonly property bool hasFailed: phase === ProtectionContentModel.Failed
    readonly property bool isLoading: phase === ProtectionContentModel.Loading
    readonly property bool isUnreadable: phase === ProtectionContentModel.Unreadable

    signal retried()

    borderColor: ProtectionPalette[isOn ? "green" : hasFailed ? "red" : "cardBorder"]
    Accessible.name: title

    contentItem: RowLayout {
        spacing: 14

        Rectangle {
            implicitWidth: 46
            implicitHeight: 46
            Layout.topMargin: 5
            Layout.bottomMargin: 5
            radius: 16
            color: ProtectionPalette[card.isOn ? "greenTint" : card.hasFailed ? "redTint" : "subtleFill"]
            ProtectionGlyph {
                anchors.centerIn: parent
                kind: card.isOn ? ProtectionGlyph.Check
                    : card.hasFailed || card.isUnreadable ? ProtectionGlyph.Alert : ProtectionGlyph.Outline
                color: ProtectionPalette[card.isOn ? "green" : card.hasFailed ? "red" : "textTertiary"]
                cut: ProtectionPalette.card
            }
        }
        Column {
            Layout.fillWidth: true
            visible: card.isLoading
            spacing: 10
            Placeholder { implicitWidth: 150; implicitHeight: 16 }
            Placeholder { implicitWidth: 220; implicitHeight: 12 }
        }
        ProtectionTexts {
            visible: !card.isLoading
            text: card.title
            title.font.weight: Font.Bold
            title.color: card.hasFailed ? ProtectionPalette.red : Theme.primaryText
            title.lines: 2
            detail: card.detail
            detailLines: 2
        }
        ActionButton {
            visible: card.isUnreadable
            text: localized("protection_sf_retry")
            onClicked: card.retried()
        }
    }
}
