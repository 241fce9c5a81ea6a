import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import TAVIUIKit

/// A row of a FormSection: a title, and on its other side a value, a mark or controls. ActionRow can be pressed. The
/// arrow keys lead on to the next row.
T.AbstractButton {
    id: row

    /// A second, smaller line.
    property string detail
    property color detailColor: Theme.secondaryText
    property string symbol
    property color symbolColor: Theme.primaryText
    /// Stands where the symbol would.
    property alias leading: lead.data
    /// Stand right behind the title.
    property alias badges: badges.data
    property string value
    property color valueColor: Theme.secondaryText
    property alias valueVisible: valueLabel.visible
    /// The symbol at the end: "chevron.right" opens something, "arrow.up.right" leaves the application.
    property string mark
    property color markColor: Theme.tertiaryText
    property bool busy: false
    property bool pressable: false
    /// Looks unavailable, but can be pressed, which then says why.
    property bool dimmed: false
    default property alias controls: controls.data

    width: parent?.width ?? 0
    implicitHeight: Math.max(44, implicitContentHeight + topPadding + bottomPadding)
    leftPadding: 14
    rightPadding: 14
    topPadding: 9
    bottomPadding: 9
    focusPolicy: pressable ? Qt.StrongFocus : Qt.NoFocus
    Accessible.role: pressable ? Accessible.Button : Accessible.StaticText
    Accessible.description: [detail, value].filter(text => text).join(", ")
    Keys.onReturnPressed: event => pressable ? clicked() : event.accepted = false
    Keys.onEnterPressed: event => pressable ? clicked() : event.accepted = false
    Keys.onUpPressed: Window.activeFocusItem.nextItemInFocusChain(false).forceActiveFocus(Qt.BacktabFocusReason)
    Keys.onDownPressed: Window.activeFocusItem.nextItemInFocusChain().forceActiveFocus(Qt.TabFocusReason)

    contentItem: RowLayout {
        spacing: 12
        opacity: (row.enabled || row.busy) && !row.dimmed ? 1 : 0.45

        Item {
            id: lead
            visible: row.symbol || children.length > 1
            implicitWidth: Math.max(22, childrenRect.width)
            implicitHeight: childrenRect.height

            Symbol {
                anchors.horizontalCenter: parent.horizontalCenter
                visible: row.symbol
                name: row.symbol
                size: 15
                color: row.symbolColor
            }
        }
        // Where title and value don't both fit, each gives way, but keeps a third.
        ColumnLayout {
            Layout.preferredWidth: heading.implicitWidth
            Layout.minimumWidth: Math.min(heading.implicitWidth, row.availableWidth / 3)
            Layout.maximumWidth: row.width
            spacing: 2

            RowLayout {
                id: heading
                Layout.maximumWidth: implicitWidth
                spacing: 6
                Label {
                    Layout.fillWidth: true
                    text: row.text
                }
                RowLayout {
                    id: badges
                    visible: children.length > 0
                    spacing: 4
                }
            }
            Label {
                Layout.fillWidth: true
                visible: text
                text: row.detail
                style: Label.Caption
                color: row.detailColor
            }
        }
        Label {
            id: valueLabel
            Layout.fillWidth: true
            Layout.minimumWidth: Math.min(Math.ceil(implicitWidth), row.availableWidth / 3)
            Layout.maximumWidth: Math.ceil(implicitWidth)
            visible: text
            text: row.value
            color: row.valueColor
            horizontalAlignment: Text.AlignRight
        }
        RowLayout {
            id: controls
            spacing: 10
            visible: children.length > 0
        }
        Spinner {
            running: row.busy
        }
        Symbol {
            visible: name
            name: row.mark
            size: row.mark.endsWith(".fill") ? 15 : 11
            color: row.markColor
        }
    }
    background: Item {
        Hairline {
            readonly property real indent: lead.visible ? row.leftPadding + lead.width + row.contentItem.spacing : row.leftPadding
            x: row.mirrored ? 1 : indent
            width: parent.width - indent - 1
            visible: !row.Positioner.isFirstItem
        }
        Rectangle {
            anchors { fill: parent; margins: 4 }
            radius: 7
            visible: row.pressable && (row.hovered || row.down)
            color: Qt.alpha(Theme.primaryText, row.down ? 0.1 : 0.05)
        }
        FocusRing {
            anchors.margins: 4
            control: row
            radius: 7
        }
    }
}
