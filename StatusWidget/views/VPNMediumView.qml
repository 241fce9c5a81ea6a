import QtQuick
import QtQuick.Layouts
import StatusWidget
import TAVIUIKit

/// The state, the flag beside place and address, and the buttons.
ColumnLayout {
    id: view

    required property VPNWidgetModel viewModel

    spacing: 4

    component Line: Label {
        Layout.fillWidth: true
        visible: text
        lines: 1
        shrinksTo: 0.7
    }
    RowLayout {
        spacing: 6
        StatusDot { size: 7; tint: view.viewModel.statusColor }
        Line {
            text: view.viewModel.statusText
            style: Label.Caption
            font.weight: Font.Bold
            color: view.viewModel.hasFailed ? view.viewModel.statusColor : WidgetPalette.muted
        }
        WidgetBrandMark { size: WidgetPalette.isSecondBrand ? 12 : 8.2 }
    }
    RowLayout {
        Layout.fillHeight: true
        Layout.maximumHeight: Infinity
        spacing: 16
        Flag { country: view.viewModel.flag; size: 56 }
        ColumnLayout {
            spacing: 4
            Line {
                text: view.viewModel.appliedName
                    || (view.viewModel.address ? view.viewModel.shortLocation : view.viewModel.brandTitle)
                style: Label.Headline
                lines: 2
                shrinksTo: 1
            }
            Line {
                visible: view.viewModel.appliedName && view.viewModel.shortLocation
                text: localized("location_by_ip", view.viewModel.shortLocation)
                style: Label.Caption2
                color: WidgetPalette.muted
            }
            Line {
                text: view.viewModel.address + (view.viewModel.isp ? `  ·  ${view.viewModel.isp}` : "")
                style: Label.Subheadline
                monospaced: true
                opacity: 0.85
            }
            Line {
                visible: view.viewModel.offersRefresh
                text: localized("widget_refresh_hint")
                style: Label.Caption
                color: WidgetPalette.muted
                lines: 2
                shrinksTo: 1
            }
        }
    }
    WidgetButtons { viewModel: view.viewModel; spacing: 10 }
}
