import QtQuick
import QtQuick.Layouts
import TAVIONE
import TAVIUIKit

/// All locations by continent; a click moves the connection there.
FocusScope {
    id: view

    focus: true

    VPNLocationModel { id: viewModel; shown: view.Motion.onScreen }

    Shortcut {
        sequences: [StandardKey.Refresh]
        enabled: view.visible
        onActivated: viewModel.reload()
    }

    ColumnLayout {
        anchors.fill: parent
        spacing: 0

        PageHeader {
            Layout.alignment: Qt.AlignHCenter
            Layout.fillWidth: true
            Layout.leftMargin: list.padding
            Layout.rightMargin: list.padding
            Layout.maximumWidth: list.maximumWidth
            margin: 0
            title: localized("vpn_location_title")
            HeaderButton {
                text: localized("vpn_locations_reload")
                symbol: "arrow.clockwise"
                busy: viewModel.isLoading && !viewModel.isEmpty
                enabled: true
                onClicked: viewModel.reload()
            }
        }
        Banner {
            Layout.alignment: Qt.AlignHCenter
            Layout.fillWidth: true
            Layout.leftMargin: list.padding
            Layout.rightMargin: list.padding
            Layout.maximumWidth: list.maximumWidth
            Layout.bottomMargin: 10
            visible: text && !viewModel.isEmpty
            text: viewModel.errorMessage
        }
        Hairline {
            Layout.fillWidth: true
            opacity: list.atYBeginning ? 0 : 1
        }
        LazyList {
            id: list

            readonly property bool hasRoom: count > 0 && height > 0

            function revealCurrent() {
                positionViewAtIndex(viewModel.current, ListView.Center)
                // Near the beginning, the beginning is the better sight.
                if ((itemAtIndex(viewModel.current)?.y ?? 0) - originY < height - 100)
                    contentY = originY - topMargin
            }

            objectName: "locations"
            Layout.fillWidth: true
            Layout.fillHeight: true
            focus: true
            topMargin: 6
            model: viewModel.rows
            onHasRoomChanged: if (hasRoom && viewModel.current > 0) Qt.callLater(revealCurrent) // qmllint disable type

            delegate: LazyRow {
                id: row

                required property locationRow modelData
                readonly property bool isCurrent: index === viewModel.current
                readonly property bool isSettled: isCurrent && !viewModel.switchText

                ActionRow {
                    text: row.modelData.name
                    textColor: row.modelData.warns ? Theme.secondaryText : Theme.primaryText
                    detail: row.modelData.status
                    valueText: row.isCurrent ? viewModel.switchText : ""
                    detailColor: row.modelData.warns ? Theme.warningAccent : Theme.secondaryText
                    dimmed: row.modelData.isUnavailable
                    busy: row.isCurrent && !row.isSettled
                    // A click during a switch begins it anew.
                    enabled: true
                    hoverEnabled: !row.isSettled
                    mark: row.isSettled ? "checkmark.circle.fill" : ""
                    markColor: viewModel.isOffline ? Theme.tertiaryText : Theme.successAccent
                    leading: Flag { country: row.modelData.flag }
                    badges: [
                        Symbol { visible: row.modelData.isBlocked; name: "nosign"; size: 11; color: Theme.tertiaryText },
                        Repeater {
                            model: row.modelData.badges
                            Badge {
                                required property string modelData
                                text: modelData
                                tint: Theme.tertiaryText
                            }
                        }
                    ]
                    checkable: true
                    checked: row.isSettled
                    onClicked: viewModel.choose(row.modelData.group)
                }
            }
        }
    }

    Column {
        anchors.centerIn: parent
        visible: viewModel.isEmpty && viewModel.isLoading
        spacing: 12

        Spinner { anchors.horizontalCenter: parent.horizontalCenter; size: 22 }
        Label { text: localized("configs_loading"); color: Theme.secondaryText }
    }
    EmptyState {
        anchors.centerIn: parent
        width: parent.width - 48
        visible: viewModel.isEmpty && !viewModel.isLoading
        symbol: viewModel.isOffline ? "wifi.exclamationmark" : "globe"
        title: viewModel.errorMessage || localized("vpn_locations_none_available")
        text: viewModel.isOffline ? localized("vpn_locations_offline_hint") : localized("vpn_locations_empty_hint")
        ActionButton { text: localized("retry"); onClicked: viewModel.reload() }
    }

    AlertDialog {
        value: viewModel.showsAlert
        title: viewModel.alertTitle
        text: viewModel.alertText
        onDismissed: viewModel.showsAlert = false
        actions: AlertAction { text: localized("ok"); cancels: true }
    }
}
