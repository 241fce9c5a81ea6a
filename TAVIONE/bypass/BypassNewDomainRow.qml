import QtQuick
import QtQuick.Layouts
import TAVIONE
import TAVIUIKit

/// Where the person types a domain of their own, and reads why it wasn't taken.
Item {
    id: row

    required property BypassSettingsModel editor

    implicitHeight: lines.height + 18

    ColumnLayout {
        id: lines
        anchors { left: parent.left; right: parent.right; margins: 14; verticalCenter: parent.verticalCenter }
        spacing: 8

        RowLayout {
            spacing: 12
            SiteIconView { source: row.editor.typedIcon }
            InputField {
                id: field
                objectName: "newDomain"
                Layout.fillWidth: true
                implicitHeight: 32
                kind: InputField.Address
                title: localized("bypass_domains_header")
                placeholderText: localized("bypass_domain_placeholder")
                font.family: "JetBrains Mono"
                font.pixelSize: 13
                value: row.editor.newDomain
                onEdited: value => row.editor.newDomain = value
                onAccepted: if (button.enabled) button.forceActiveFocus(Qt.TabFocusReason)
            }
            IconButton {
                id: button
                Layout.leftMargin: -4
                enabled: row.editor.canAdd
                text: localized("a11y_add_domain")
                symbol: "plus.circle.fill"
                size: 19
                color: Theme.accentFill
                onClicked: {
                    field.forceActiveFocus()
                    row.editor.add()
                }
            }
        }
        Label {
            Layout.fillWidth: true
            visible: text
            text: row.editor.problems
            style: Label.Caption
            color: Theme.errorText
            Accessible.role: Accessible.Notification
        }
    }
}
