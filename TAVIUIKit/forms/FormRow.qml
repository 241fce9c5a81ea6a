import QtQuick
import QtQuick.Layouts
import TAVIUIKit

/// A row of a FormSection: a title, and on its other side a value, a mark or controls. ActionRow can be pressed. The
/// arrow keys lead on to the next row. Of several to choose from, each is `checkable`, and the current one `checked`.
Pressable {
    id: row

    /// A second, smaller line.
    property string detail
    property color detailColor: Theme.secondaryText
    property string symbol
    /// Deletes something, or ends it for good.
    property bool destructive: false
    property color textColor: destructive ? Theme.errorText : Theme.primaryText
    property color symbolColor: destructive ? Theme.errorText : Theme.primaryText
    /// Stands where the symbol would.
    property alias leading: lead.data
    /// Stand right behind the title.
    property alias badges: badges.data
    /// Stands at the other end of the line.
    property string valueText
    property color valueColor: Theme.secondaryText
    property alias valueVisible: valueLabel.visible
    /// The symbol at the end: "chevron.right" opens something, "arrow.up.right" leaves the application.
    property string mark
    property color markColor: Theme.tertiaryText
    property bool busy: false
    /// Looks unavailable but for `detail`, the reason; when it is pressed, that says why too.
    property bool dimmed: false
    readonly property real clarity: dimmed || !enabled && !busy ? 0.45 : 1
    default property alias controls: controls.data

    pressable: false
    width: parent?.width ?? 0
    implicitHeight: Math.max(44, implicitContentHeight + topPadding + bottomPadding)
    leftPadding: 14
    rightPadding: 14
    topPadding: 9
    bottomPadding: 9
    Accessible.description: detail && valueText ? localized("a11y_name_and_value", detail, valueText) : detail || valueText
    Keys.onUpPressed: Window.activeFocusItem.nextItemInFocusChain(false).forceActiveFocus(Qt.BacktabFocusReason)
    Keys.onDownPressed: Window.activeFocusItem.nextItemInFocusChain().forceActiveFocus(Qt.TabFocusReason)

    contentItem: RowLayout {
        id: line
        spacing: 12

        Item {
            id: lead
            visible: row.symbol || children.length > 1
            implicitWidth: Math.max(22, childrenRect.width)
            implicitHeight: childrenRect.height
            opacity: row.clarity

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
                opacity: row.clarity
                Label {
                    Layout.fillWidth: true
                    text: row.text
                    color: row.textColor
                    Accessible.ignored: row.pressable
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
                color: Theme.readable(row.detailColor, Theme.ground)
                Accessible.ignored: row.pressable
            }
        }
        Label {
            id: valueLabel
            Layout.fillWidth: true
            Layout.minimumWidth: Math.min(Math.ceil(implicitWidth), row.availableWidth / 3)
            Layout.maximumWidth: Math.ceil(implicitWidth)
            visible: text
            opacity: row.clarity
            text: row.valueText
            color: Theme.readable(row.valueColor, Theme.ground)
            horizontalAlignment: Text.AlignRight
            Accessible.ignored: row.pressable
        }
        RowLayout {
            id: controls
            // What is drawn ends where values end, whatever room it keeps around itself.
            Layout.rightMargin: visibleChildren[visibleChildren.length - 1] instanceof IconButton && !row.busy && !row.mark ? -5 : 0
            spacing: 10
            visible: children.length > 0
            opacity: row.clarity
        }
        Spinner {
            running: row.busy
            opacity: row.clarity
        }
        Symbol {
            Layout.rightMargin: name === "chevron.right" ? -3 : 0
            visible: name
            opacity: row.clarity
            name: row.mark
            size: row.mark.endsWith(".fill") ? 15 : 11
            color: row.markColor
        }
    }
    background: Item {
        Hairline {
            readonly property real indent: lead.visible ? row.leftPadding + lead.width + line.spacing : row.leftPadding
            x: row.mirrored ? 1 : indent
            width: parent.width - indent - 1
            visible: !row.Positioner.isFirstItem
        }
        Highlight {
            anchors.margins: 4
            control: row
            radius: 7
            opacity: row.pressable ? 1 : 0
        }
        FocusRing {
            anchors.margins: 4
            control: row
            radius: 7
        }
    }
}
