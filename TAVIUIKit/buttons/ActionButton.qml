import QtQuick
import TAVIUIKit

/// A button with a text, perhaps with a symbol before it. While `busy` it shows a spinner and can't be pressed.
Pressable {
    id: button

    enum Kind { Prominent, Tinted, Bordered, Link }

    /// Deletes something, or ends it for good.
    property bool destructive: false
    property int kind: destructive ? ActionButton.Tinted : ActionButton.Bordered
    property color tint: destructive ? Theme.errorAccent : Theme.accentFill
    /// Where a prominent button blends to, along the line.
    property color tintEnd: tint
    property string symbol
    property bool busy: false
    /// 26 beside texts, 32 in forms, 44 for the one thing a screen is about.
    property real size: 32
    property bool capsule: false

    readonly property color fill: kind === ActionButton.Prominent ? Theme.readable(tint, Theme.inkOn(tint))
        : kind === ActionButton.Tinted ? Qt.alpha(tint, 0.15)
        : kind === ActionButton.Bordered ? Theme.raisedFill : "transparent"
    property color ink: kind === ActionButton.Prominent ? Theme.inkOn(tint)
        : kind === ActionButton.Bordered && !destructive ? Theme.primaryText
        : Theme.readable(tint, Qt.tint(Theme.ground, fill))

    implicitWidth: implicitContentWidth + leftPadding + rightPadding
    implicitHeight: kind === ActionButton.Link ? implicitContentHeight + 4 : Math.max(size, implicitContentHeight + 8)
    leftPadding: kind === ActionButton.Link ? 2 : Math.round(size * 0.45)
    rightPadding: leftPadding
    enabled: !busy
    opacity: enabled || busy ? 1 : 0.45
    font.pixelSize: size >= 40 ? 15 : size >= 30 ? 13 : 12
    font.weight: kind === ActionButton.Link ? Font.Normal : Font.DemiBold

    contentItem: Item {
        id: words
        readonly property real before: button.busy || button.symbol ? mark.width + row.spacing : 0
        readonly property real whole: Math.ceil(unbroken.implicitWidth) + 1
        implicitWidth: button.text ? before + whole : mark.width
        implicitHeight: label.implicitHeight
        // TextMetrics leaves out what a last Arabic or Bengali letter overhangs, and the word would break.
        Label {
            id: unbroken
            visible: false
            font: label.font
            text: button.text
        }
        Row {
            id: row
            anchors.centerIn: parent
            spacing: Math.round(button.font.pixelSize * 0.5)
            Symbol {
                id: mark
                anchors.verticalCenter: parent.verticalCenter
                visible: button.symbol && !button.busy
                name: button.symbol
                size: button.font.pixelSize
                color: button.ink
            }
            Spinner {
                anchors.verticalCenter: parent.verticalCenter
                running: button.busy
                size: button.font.pixelSize
                color: button.ink
            }
            Label {
                id: label
                anchors.verticalCenter: parent.verticalCenter
                width: Math.min(words.whole, button.availableWidth - words.before)
                visible: text
                text: button.text
                font.pixelSize: button.font.pixelSize
                font.weight: button.font.weight
                color: button.ink
                lines: 2
                horizontalAlignment: Text.AlignHCenter
                Accessible.ignored: true
            }
        }
    }
    background: Rectangle {
        id: surface
        radius: button.capsule ? height / 2 : button.size >= 40 ? 12 : 8
        color: button.fill
        border.width: button.kind === ActionButton.Bordered ? 1 : 0
        border.color: Theme.outline

        // Drawn without a graphics card a blend has rough edges: the plain button below smooths them.
        Rectangle {
            anchors.fill: parent
            radius: surface.radius + 1
            visible: button.kind === ActionButton.Prominent && button.tintEnd !== button.tint
            gradient: Gradient {
                orientation: Gradient.Horizontal
                GradientStop { position: button.mirrored ? 1 : 0; color: button.fill }
                GradientStop { position: button.mirrored ? 0 : 1; color: Theme.readable(button.tintEnd, Theme.inkOn(button.tint)) }
            }
        }
        Highlight {
            anchors.margins: button.kind === ActionButton.Link ? -3 : 0
            control: button
            radius: surface.radius
        }
        FocusRing {
            control: button
            radius: surface.radius + 3
            border.color: button.kind === ActionButton.Prominent ? Theme.primaryText : Theme.accentFill
        }
    }
}
