import QtQuick
import QtQuick.Layouts
import TAVIUIKit

/// The code to tell the support and, where the report didn't go out, the button to send it again.
Column {
    id: outcome

    property bool isSent
    property string code

    signal resendAsked()

    topPadding: 16
    bottomPadding: 16
    spacing: 8
    Accessible.role: Accessible.Notification
    Accessible.name: verdict.text

    RowLayout {
        anchors.horizontalCenter: parent.horizontalCenter
        spacing: 6
        Symbol { name: outcome.isSent ? "checkmark.circle.fill" : "exclamationmark.triangle.fill"; color: verdict.color }
        Label {
            id: verdict
            text: outcome.isSent ? localized("diag_sent") : localized("diag_not_sent")
            color: outcome.isSent ? Theme.positiveText : Theme.warningAccent
            font.weight: Font.DemiBold
        }
    }
    Label {
        x: 14
        width: parent.width - 28
        text: localized("diag_code_label")
        style: Label.Caption
        color: Theme.secondaryText
        horizontalAlignment: Text.AlignHCenter
    }
    SelectableLabel {
        x: 14
        width: parent.width - 28
        text: outcome.code
        monospaced: true
        font.pixelSize: outcome.isSent ? 24 : 18
        font.weight: Font.Bold
        horizontalAlignment: TextEdit.AlignHCenter
    }
    Row {
        anchors.horizontalCenter: parent.horizontalCenter
        spacing: 8
        CopyButton { value: outcome.code }
        ActionButton {
            visible: !outcome.isSent
            text: localized("diag_retry_send")
            symbol: "arrow.clockwise"
            onClicked: outcome.resendAsked()
        }
    }
}
