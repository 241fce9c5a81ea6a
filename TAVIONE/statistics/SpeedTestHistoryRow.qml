import QtQuick
import QtQuick.Layouts
import TAVIONE
import TAVIUIKit

/// One speed test: when, how and where, its verdict, and what was measured.
Card {
    id: row

    required property speedTestHistoryItem item
    readonly property color tint: [Theme.errorAccent, Theme.dark ? "#ffd60a" : "#c99700", Theme.successAccent][item.grade]

    padding: 12
    radius: 11
    color: Theme.groupFill

    component Line: Label {
        Layout.fillWidth: true
        visible: text
        style: Label.Caption2
        color: Theme.secondaryText
        lines: 1
    }
    component Figure: RowLayout {
        id: figure

        property string title
        property string valueText
        property bool leads: false

        Layout.alignment: Qt.AlignRight
        Layout.fillWidth: false
        visible: valueText
        spacing: 8
        Label { Layout.alignment: Qt.AlignBaseline; text: figure.title; style: Label.Caption2; color: Theme.secondaryText }
        Label {
            Layout.alignment: Qt.AlignBaseline
            Layout.minimumWidth: 76
            text: figure.valueText
            style: figure.leads ? Label.Headline : Label.Subheadline
            color: figure.leads ? Theme.linkBlue : Theme.primaryText
            horizontalAlignment: Text.AlignRight
        }
    }
    contentItem: RowLayout {
        spacing: 12
        Rectangle { Layout.fillHeight: true; implicitWidth: 4; radius: 2; color: row.tint }
        ColumnLayout {
            spacing: 4
            Line { text: row.item.date; style: Label.Subheadline; color: Theme.primaryText }
            Line { text: row.item.connection; style: Label.Caption; color: Theme.linkBlue }
            Line { text: row.item.location }
            Line { text: row.item.quality; color: Theme.readable(row.tint, Theme.ground) }
        }
        ColumnLayout {
            Layout.fillWidth: false
            spacing: 4
            Figure { title: localized("download"); valueText: row.item.download; leads: true }
            Figure { title: localized("upload"); valueText: row.item.upload }
            Figure { title: localized("latency"); valueText: row.item.latency }
        }
    }
}
