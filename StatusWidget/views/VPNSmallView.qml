import QtQuick
import QtQuick.Layouts
import StatusWidget
import TAVIUIKit

/// State, flag and address; all of it opens the application.
Pressable {
    id: view

    required property VPNWidgetModel viewModel

    objectName: "open"
    Accessible.name: localized("widget_open_application")
    Accessible.description: viewModel.statusText
    onClicked: viewModel.openApplication()

    component Line: Label {
        Layout.fillWidth: true
        visible: text
        lines: 2
        horizontalAlignment: Text.AlignHCenter
        Accessible.ignored: true
    }
    background: Item { FocusRing { control: view; radius: 14; anchors.margins: -8 } }
    contentItem: ColumnLayout {
        spacing: 4

        RowLayout {
            Layout.alignment: Qt.AlignHCenter
            Layout.fillWidth: false
            spacing: 4
            StatusDot { size: 6; tint: view.viewModel.statusColor }
            Label {
                Layout.maximumWidth: view.width - 10
                text: view.viewModel.statusText
                font { pixelSize: 9; weight: Font.Bold }
                color: view.viewModel.hasFailed ? view.viewModel.statusColor : WidgetPalette.muted
                lines: 1
                shrinksTo: 0.7
                Accessible.ignored: true
            }
        }
        Item { Layout.fillHeight: true; Layout.topMargin: -4 }
        Flag { Layout.alignment: Qt.AlignHCenter; country: view.viewModel.flag; size: 32 }
        Line {
            text: view.viewModel.appliedName || view.viewModel.countryCode
            style: Label.Callout
            font.weight: Font.Bold
        }
        Line {
            text: view.viewModel.address
            style: Label.Caption2
            monospaced: true
        }
        Line {
            visible: !view.viewModel.address
            text: localized("widget_open_app")
            style: Label.Caption2
            color: WidgetPalette.muted
        }
        Item { Layout.fillHeight: true; Layout.topMargin: -4 }
        WidgetBrandMark { Layout.alignment: Qt.AlignHCenter; size: 11; taviOpacity: 0.8 }
    }
}
