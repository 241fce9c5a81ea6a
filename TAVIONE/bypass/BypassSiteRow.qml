import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import TAVIONE
import TAVIUIKit

/// A site with its icon and its switch. One of the person's own can be deleted.
T.Control {
    id: row

    required property bypassRow site
    readonly property bool isOwn: site.kind === BypassSettingsModel.Domain

    signal edited()
    signal deleted()

    implicitHeight: 48
    leftPadding: 14
    rightPadding: 14
    contentItem: RowLayout {
        spacing: 12

        SiteIconView { source: row.site.icon }
        ColumnLayout {
            spacing: 2
            Label {
                Layout.fillWidth: true
                text: row.site.text
                monospaced: row.isOwn
                lines: 1
                elide: row.isOwn ? Text.ElideMiddle : Text.ElideRight
            }
            Label {
                Layout.fillWidth: true
                visible: text
                text: row.site.detail
                style: Label.Caption
                color: Theme.secondaryText
                lines: 1
                elide: Text.ElideMiddle
            }
        }
        IconButton {
            visible: row.isOwn
            text: localized("a11y_delete_named", row.site.text)
            symbol: "trash"
            destructive: true
            onClicked: row.deleted()
        }
        ModelSwitch {
            text: row.site.text
            value: row.site.isOn
            onEdited: row.edited()
        }
    }
}
