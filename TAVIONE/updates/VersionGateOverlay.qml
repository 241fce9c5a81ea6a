import QtQuick
import QtQuick.Layouts
import TAVIONE
import TAVIUIKit

/// Asks for an update in the window in which it stands: with a wall above all else, a banner or a card.
Item {
    id: overlay

    readonly property bool isOnScreen: Motion.onScreen
    readonly property color green: "#1f8a3c"

    onIsOnScreenChanged: viewModel.setOnScreen(isOnScreen)
    Component.onCompleted: viewModel.setOnScreen(isOnScreen)

    VersionGateModel { id: viewModel }

    Loader {
        anchors { horizontalCenter: parent.horizontalCenter; bottom: parent.bottom; bottomMargin: 8 }
        width: Math.min(parent.width - 24, 560)
        active: opacity > 0
        enabled: viewModel.showsBanner
        opacity: viewModel.showsBanner ? 1 : 0
        transform: Translate { y: viewModel.showsBanner ? 0 : 60; Behavior on y { NumberAnimation { duration: 200 } } }
        Behavior on opacity { NumberAnimation { duration: 200 } }

        sourceComponent: Rectangle {
            id: banner
            /// The button then stands below the words.
            readonly property bool isNarrow: width < 440

            implicitHeight: parts.implicitHeight + 28
            radius: 14
            color: Theme.dark ? "#292e3d" : "#eceef2"
            Shadow { blur: 10 }
            MouseArea { anchors.fill: parent }

            GridLayout {
                id: parts
                anchors { fill: parent; margins: 14 }
                columnSpacing: 12
                rowSpacing: 10
                Symbol { name: "arrow.up.circle.fill"; size: 20; color: Theme.successAccent }
                ColumnLayout {
                    spacing: 2
                    Label {
                        Layout.fillWidth: true
                        text: localized("update_available_title")
                        font.weight: Font.Bold
                    }
                    Label {
                        Layout.fillWidth: true
                        text: viewModel.message || localized("update_available_body")
                        style: Label.Caption
                        lines: 2
                        color: Qt.alpha(Theme.primaryText, 0.75)
                    }
                }
                ActionButton {
                    Layout.row: banner.isNarrow ? 1 : 0
                    Layout.column: banner.isNarrow ? 1 : 2
                    text: localized("update_button")
                    kind: ActionButton.Prominent
                    tint: overlay.green
                    onClicked: viewModel.update()
                }
                IconButton {
                    Layout.row: 0
                    Layout.column: 3
                    text: localized("close")
                    symbol: "xmark"
                    size: 11
                    onClicked: viewModel.closeBanner()
                }
            }
        }
    }
    SystemMessageModifier {
        z: 99
        item: viewModel.prompt
    }
    ModalLayer {
        id: wall
        z: 100
        value: viewModel.showsWall
        dismissable: false

        Rectangle {
            radius: wall.radius
            color: Theme.dark ? "#1c212e" : "#dce0e7"
            Accessible.role: Accessible.AlertMessage
            Accessible.name: `${localized("update_required_title")}\n${reason.text}`

            ScrollArea {
                anchors.centerIn: parent
                width: parent.width
                height: Math.min(implicitHeight, parent.height)
                padding: 32
                maximumWidth: 356
                spacing: 20

                Symbol {
                    anchors.horizontalCenter: parent.horizontalCenter
                    name: "arrow.up.circle.fill"
                    size: 64
                    color: Theme.successAccent
                }
                Label {
                    width: parent.width
                    text: localized("update_required_title")
                    style: Label.Title2
                    font.weight: Font.Bold
                    horizontalAlignment: Text.AlignHCenter
                }
                Label {
                    id: reason
                    width: parent.width
                    leftPadding: 8
                    rightPadding: 8
                    bottomPadding: 8
                    text: viewModel.message || localized("update_required_body")
                    color: Qt.alpha(Theme.primaryText, 0.75)
                    horizontalAlignment: Text.AlignHCenter
                }
                ActionButton {
                    width: parent.width
                    size: 44
                    text: localized("update_button")
                    kind: ActionButton.Prominent
                    tint: overlay.green
                    onClicked: viewModel.update()
                }
                ActionButton {
                    width: parent.width
                    text: localized("update_continue_anyway")
                    kind: ActionButton.Link
                    ink: Qt.alpha(Theme.primaryText, 0.7)
                    Accessible.description: localized("update_continue_anyway_hint")
                    onClicked: viewModel.passWall()
                }
            }
        }
    }
}
