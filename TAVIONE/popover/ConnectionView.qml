import QtQuick
import QtQuick.Layouts
import TAVIONE
import TAVIUIKit

/// The middle of panel and main window: the switch, the place, the addresses, and what is wrong. The word mark has the
/// room that is left; without any, the rest scrolls.
Item {
    id: view

    /// Whether the view has the room of the main window.
    property bool roomy
    readonly property color tint: [Theme.tertiaryText, Theme.warningAccent, Theme.successAccent, Theme.errorAccent][viewModel.look]

    ConnectionModel { id: viewModel; shown: view.Motion.onScreen }
    Announcement { words: viewModel.errorMessage ? `${viewModel.errorMessage}\n${viewModel.errorDetail}` : viewModel.statusTitle }

    Column {
        readonly property real room: view.height - area.contentHeight

        anchors.horizontalCenter: parent.horizontalCenter
        y: Math.round(view.height - height - Math.min(20, (room - height) / 2))
        visible: room >= height + 8
        spacing: 2
        opacity: 0.45

        WordMark { size: 17; Accessible.ignored: true }
        Label {
            anchors.horizontalCenter: parent.horizontalCenter
            text: localized("vpn_title")
            style: Label.Caption2
            font.letterSpacing: 2
            color: Theme.tertiaryText
            Accessible.ignored: true
        }
    }

    ScrollArea {
        id: area
        anchors.fill: parent
        padding: 16
        topPadding: 4
        bottomPadding: 10
        spacing: 10

        StatusCard {
            objectName: "statusCard"
            width: parent.width
            height: Math.max(implicitHeight, view.roomy ? 132 : 0)
            discSize: view.roomy ? 60 : 46
            focus: true
            text: viewModel.statusText
            look: viewModel.look
            tint: view.tint
            isOnRelay: viewModel.isOnRelay
            Accessible.description: viewModel.statusTitle
            onClicked: viewModel.toggle()
        }
        Loader {
            width: parent.width
            active: view.roomy
            sourceComponent: CabinetLinksSection {}
        }
        Loader {
            width: parent.width
            active: view.roomy
            sourceComponent: VPNUpsellCarousel { horizontalPadding: 0 }
        }
        Label {
            width: parent.width
            visible: viewModel.isPermissionDenied
            text: localized("vpn_permission_needed_hint")
            style: Label.Footnote
            color: Theme.readable(Theme.warningAccent, Theme.ground)
            horizontalAlignment: Text.AlignHCenter
        }
        PressableCard {
            objectName: "locationRow"
            width: parent.width
            padding: 10
            leftPadding: 12
            rightPadding: 12
            radius: 10
            color: Theme.groupFill
            text: localized("vpn_location_title")
            Accessible.description: viewModel.locationName
            onClicked: viewModel.chooseLocation()

            RowLayout {
                spacing: 12
                Flag { country: viewModel.locationFlag; size: 22 }
                ColumnLayout {
                    spacing: 1
                    Label { text: localized("vpn_location_title"); style: Label.Caption; color: Theme.secondaryText; Accessible.ignored: true }
                    Label { Layout.fillWidth: true; text: viewModel.locationName; font.weight: Font.Medium; lines: 2; Accessible.ignored: true }
                }
                Symbol { name: "chevron.right"; size: 11; color: Theme.tertiaryText }
            }
        }
        AddressCard {
            width: parent.width
            location: viewModel.connectedLocationLabel
        }
        RowLayout {
            x: 4
            width: parent.width - 8
            visible: viewModel.statusTitle !== viewModel.errorMessage
            spacing: 8

            StatusDot { tint: view.tint }
            Label { Layout.fillWidth: true; text: viewModel.statusTitle; style: Label.Callout; color: Theme.secondaryText }
            Symbol { visible: viewModel.time; name: "clock"; size: 11; color: Theme.secondaryText }
            Digits { visible: viewModel.time; text: viewModel.time; style: Label.Callout; color: Theme.secondaryText }
        }
        ErrorBlock {
            id: reason

            /// In a small window it lies below the cards. The column has placed it only when its height has changed.
            readonly property real reach: text ? area.contentHeight - area.height : 0

            objectName: "reason"
            onReachChanged: Qt.callLater(() => text ? area.reveal(reason) : area.scrollTo(0)) // qmllint disable type
            width: parent.width
            visible: text
            text: viewModel.errorMessage
            detail: viewModel.errorDetail
            action: viewModel.errorAction
            onTriggered: viewModel.mendError()
        }
        Banner {
            width: parent.width
            visible: viewModel.lacksExtension
            text: localized("sysext_banner_title")
            detail: localized("sysext_banner_hint")
        }
    }
}
