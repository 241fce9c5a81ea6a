import QtQuick
import TAVIUIKit

/// The remark below rows that belong together.
Item {
    property alias text: label.text
    property alias busy: spinner.running

    implicitHeight: label.height

    Spinner {
        id: spinner
        anchors { left: parent.left; leftMargin: 14 }
        running: false
        size: 11
    }
    Label {
        id: label
        anchors { left: parent.left; right: parent.right; leftMargin: spinner.running ? spinner.width + 20 : 14; rightMargin: 14 }
        style: Label.Caption
        color: Theme.secondaryText
    }
}
