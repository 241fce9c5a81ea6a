import QtQuick
import QtQuick.Layouts
import TAVIONE
import TAVIUIKit

/// The doors as this application offers them.
TaviAuthView {
    id: doors

    appName: localized("app_name")

    ActionButton {
        Layout.alignment: Qt.AlignHCenter
        visible: doors.offersCode
        text: localized("merge_enter_code")
        kind: ActionButton.Link
        onClicked: codeDoor.value = true

        Sheet {
            id: codeDoor
            title: localized("merge_enter_code")
            minimumWidth: 340
            minimumHeight: 480
            idealWidth: 400
            onDismissed: value = false
            QRCodeScannerView { onFinished: codeDoor.dismiss() }
        }
    }
}
