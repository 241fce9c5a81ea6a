import QtQuick
import QtQuick.Layouts
import StatusWidget
import TAVIUIKit

/// State, flag, place and address one below the other, and the buttons.
Item {
    id: view

    required property VPNWidgetModel viewModel

    component Line: Label {
        Layout.fillWidth: true
        visible: text
        lines: 2
        horizontalAlignment: Text.AlignHCenter
    }
    WidgetBrandMark {
        anchors { top: parent.top; right: parent.right; margins: 2 }
        size: WidgetPalette.isSecondBrand ? 12 : 10.2
    }
    ColumnLayout {
        anchors { fill: parent; margins: 10; topMargin: 28 }
        spacing: 10

        Card {
            Layout.alignment: Qt.AlignHCenter
            horizontalPadding: 10
            verticalPadding: 4
            radius: height / 2
            color: WidgetPalette.plate
            borderWidth: 0
            RowLayout {
                spacing: 6
                StatusDot { tint: view.viewModel.statusColor }
                Label {
                    Layout.maximumWidth: 260
                    text: view.viewModel.statusText
                    style: Label.Subheadline
                    font.weight: Font.DemiBold
                    color: view.viewModel.statusColor
                    lines: 1
                }
            }
        }
        Item { Layout.fillHeight: true; Layout.topMargin: -10 }
        Flag { Layout.alignment: Qt.AlignHCenter; country: view.viewModel.flag; size: 72 }
        Line {
            text: view.viewModel.appliedName || view.viewModel.locationLine || view.viewModel.brandTitle
            style: view.viewModel.address ? Label.Title3 : Label.Title2
            font.weight: Font.DemiBold
        }
        Line {
            visible: view.viewModel.appliedName && view.viewModel.address
            text: localized("location_by_ip", view.viewModel.locationLine)
            style: Label.Caption
            color: WidgetPalette.muted
        }
        RowLayout {
            Layout.alignment: Qt.AlignHCenter
            Layout.fillWidth: false
            Layout.fillHeight: false
            visible: view.viewModel.address
            spacing: 8
            Label {
                id: address
                Layout.maximumWidth: view.viewModel.isp ? 230 : 310
                text: view.viewModel.address
                style: Label.Callout
                monospaced: true
                lines: 1
                shrinksTo: 0.55
            }
            Label { visible: view.viewModel.isp; text: "·"; color: WidgetPalette.faint }
            Label {
                Layout.maximumWidth: 290 - Math.min(address.implicitWidth, 230)
                visible: text
                text: view.viewModel.isp
                style: Label.Callout
                color: WidgetPalette.muted
                lines: 1
            }
        }
        Line {
            visible: !view.viewModel.address && view.viewModel.canLookUp
            text: localized("widget_empty_hint")
            style: Label.Caption
            color: WidgetPalette.muted
        }
        Item { Layout.fillHeight: true }
        WidgetButtons { viewModel: view.viewModel; spacing: 12 }
    }
}
