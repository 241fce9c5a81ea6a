import QtQuick
import TAVIONE
import TAVIUIKit

/// A section of a lifecycle screen that says something: bare, on a plate or in a box, perhaps behind a symbol.
NeutralPlate {
    id: section

    required property lifecycleRow row
    required property real factor
    readonly property int fontSize: Math.round(row.fontSize * factor)

    show: row.hasPlate
    horizontalPadding: row.hasBox ? (row.isWarning ? 14 : 16) : row.hasPlate ? 16 : 0
    verticalPadding: row.hasBox ? (row.isWarning ? 12 : 14) : row.hasPlate ? 12 : 0

    contentItem: Item {
        implicitHeight: line.height

        Rectangle {
            anchors.centerIn: parent
            width: section.width
            height: section.height
            visible: section.row.hasBox
            radius: section.row.isWarning ? 14 : 16
            color: section.row.fill
            border.color: section.row.border
            border.width: section.row.border.a > 0 ? 1 : 0
        }
        Row {
            id: line
            anchors.left: section.row.align === Text.AlignLeft ? parent.left : undefined
            anchors.right: section.row.align === Text.AlignRight ? parent.right : undefined
            anchors.horizontalCenter: section.row.align === Text.AlignHCenter ? parent.horizontalCenter : undefined
            spacing: section.row.isClock ? 6 : 10

            Symbol {
                id: mark
                anchors.verticalCenter: section.row.isClock ? parent.verticalCenter : undefined
                visible: name
                name: section.row.isWarning ? "exclamationmark.triangle.fill" : section.row.isClock ? "clock.fill" : ""
                size: section.row.isClock ? Math.round(section.row.clockSize * section.factor) : 15
                color: section.row.symbolColor
            }
            Loader {
                readonly property real room: section.availableWidth - (mark.name ? mark.width + line.spacing : 0)
                width: section.row.isClock ? Math.min(Math.ceil(unbroken.implicitWidth) + 1, room) : room
                sourceComponent: section.row.flipText ? flipping : section.row.isSubtitle ? subtitle : plain
            }
        }
    }

    Label {
        id: unbroken
        visible: false
        text: section.row.text
        font.pixelSize: section.fontSize
        font.weight: section.row.fontWeight
    }
    Component {
        id: plain
        Label {
            text: section.row.text
            color: section.row.color
            font.pixelSize: section.fontSize
            font.weight: section.row.fontWeight
            horizontalAlignment: section.row.align
        }
    }
    Component {
        id: subtitle
        SubtitleFlipView {
            raw: section.row.text
            color: section.row.color
            font.pixelSize: section.fontSize
            font.weight: section.row.fontWeight
            align: section.row.align
        }
    }
    Component {
        id: flipping
        FlipText {
            text1: section.row.text
            color1: section.row.color
            text2: section.row.flipText
            color2: section.row.flipColor
            intervalMs: section.row.flipIntervalMs
            font.pixelSize: section.fontSize
            font.weight: section.row.fontWeight
            align: section.row.align
        }
    }
}
