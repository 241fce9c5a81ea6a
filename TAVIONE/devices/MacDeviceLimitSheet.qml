import QtQuick
import QtQuick.Layouts
import TAVIONE
import TAVIUIKit

/// Says that the account has too many devices, and lets the person remove some before they try again.
Sheet {
    id: sheet

    /// The explanation.
    property string text

    /// Comes after `dismissed`.
    signal retried()
    signal deviceRemoved()

    minimumWidth: 380
    idealWidth: 460

    ColumnLayout {
        spacing: 0

        DeviceListModel {
            id: viewModel
            inLimitSheet: true
            onRemoved: sheet.deviceRemoved()
            Component.onCompleted: load()
        }

        ScrollArea {
            Layout.fillWidth: true
            Layout.fillHeight: true
            Layout.preferredHeight: Math.min(implicitHeight, 440)
            padding: 24
            bottomPadding: 8
            spacing: 14

            RowLayout {
                width: parent.width
                spacing: 12
                Plate { round: true; symbol: "exclamationmark.triangle.fill"; tint: Theme.warningAccent }
                Label {
                    Layout.fillWidth: true
                    text: localized("device_limit_reached")
                    style: Label.Title3
                    font.weight: Font.DemiBold
                    Accessible.role: Accessible.Heading
                }
            }
            Label {
                width: parent.width
                text: sheet.text
                color: Theme.secondaryText
            }
            Banner {
                width: parent.width
                visible: text
                text: viewModel.actionError || viewModel.loadError
                symbol: "exclamationmark.circle.fill"
                tint: Theme.errorAccent
            }
            FormSection {
                footer: localized("remove_device_hint")

                Repeater {
                    model: viewModel.rows
                    MacDeviceRow {
                        required property deviceRow modelData
                        device: modelData
                        onRemoved: viewModel.remove(modelData.id)
                    }
                }
                FormRow {
                    visible: viewModel.count === 0 && (viewModel.isLoading || !viewModel.loadError)
                    busy: viewModel.isLoading
                    text: busy ? localized("configs_loading") : localized("no_devices_registered")
                    textColor: Theme.secondaryText
                }
            }
        }
        RowLayout {
            Layout.margins: 24
            Layout.topMargin: 12

            ActionButton {
                text: localized("close")
                onClicked: sheet.dismiss()
            }
            Item { Layout.fillWidth: true }
            ActionButton {
                focus: true
                kind: ActionButton.Prominent
                text: localized("device_limit_retry")
                enabled: !viewModel.isRemoving
                onClicked: {
                    sheet.dismiss()
                    sheet.retried()
                }
            }
        }
    }
}
