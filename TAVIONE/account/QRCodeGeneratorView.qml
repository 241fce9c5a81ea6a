import QtQuick
import QtQuick.Layouts
import TAVIONE
import TAVIUIKit

/// Shows a new merge code of this account, for another device to scan or type.
ScrollArea {
    id: view

    component Remark: Label {
        Layout.fillWidth: true
        style: Label.Footnote
        color: Theme.secondaryText
        horizontalAlignment: Text.AlignHCenter
    }

    QRCodeGeneratorModel { id: viewModel }

    ColumnLayout {
        width: parent.width
        ColumnLayout {
            visible: viewModel.isLoading
            Layout.topMargin: 140
            spacing: 16
            Spinner { Layout.alignment: Qt.AlignHCenter; size: 26; running: viewModel.isLoading }
            Remark { text: localized("merge_generating_code") }
        }
        EmptyState {
            visible: viewModel.errorMessage
            Layout.topMargin: 80
            symbol: "exclamationmark.triangle.fill"
            tint: Theme.warningAccent
            title: localized("merge_get_code_failed")
            text: viewModel.errorMessage
            ActionButton { text: localized("retry"); kind: ActionButton.Prominent; onClicked: viewModel.refreshCode() }
        }
        ColumnLayout {
            visible: !viewModel.isLoading && !viewModel.errorMessage
            spacing: 10

            Remark { text: localized("merge_show_qr_instruction") }
            Rectangle {
                Layout.alignment: Qt.AlignHCenter
                implicitWidth: 212
                implicitHeight: 212
                radius: 12
                color: "white"
                border.color: Theme.outline
                opacity: viewModel.life === QRCodeGeneratorModel.Expired ? 0.35 : 1
                QrImage { anchors.fill: parent; anchors.margins: 6; content: viewModel.qrData }
            }
            ColumnLayout {
                visible: viewModel.shortCode
                spacing: 6

                Remark { text: localized("merge_or_enter_code") }
                Card {
                    Layout.alignment: Qt.AlignHCenter
                    color: Theme.fieldFill
                    radius: 10
                    topPadding: 8
                    bottomPadding: 8
                    Label { text: viewModel.shortCode; monospaced: true; font.pixelSize: 22; font.weight: Font.Bold }
                }
                CopyButton { Layout.alignment: Qt.AlignHCenter; title: localized("merge_copy_code"); value: viewModel.shortCode; size: 28 }
            }
            RowLayout {
                id: countdown
                readonly property bool expired: viewModel.life === QRCodeGeneratorModel.Expired
                readonly property color ink: viewModel.life === QRCodeGeneratorModel.Plenty ? Theme.positiveText
                    : viewModel.life === QRCodeGeneratorModel.Little ? Theme.readable(Theme.warningAccent, Theme.ground) : Theme.errorText

                visible: viewModel.life !== QRCodeGeneratorModel.Unknown
                Layout.alignment: Qt.AlignHCenter
                spacing: 6
                Symbol { name: countdown.expired ? "clock.badge.exclamationmark" : "clock"; size: 12; color: countdown.ink }
                Digits { visible: !countdown.expired; text: viewModel.timeLeft; style: Label.Footnote; weight: Font.Medium; color: countdown.ink }
                Label { visible: countdown.expired; text: localized("merge_code_expired"); style: Label.Footnote; font.weight: Font.Medium; color: countdown.ink }
            }
            Remark { text: localized("merge_get_code_purpose") }
            ActionButton {
                Layout.alignment: Qt.AlignHCenter
                text: localized("merge_refresh_code")
                symbol: "arrow.clockwise"
                kind: ActionButton.Link
                onClicked: viewModel.refreshCode()
            }
        }
    }
}
