import QtQuick
import TAVIONE
import TAVIUIKit

/// What the application collects, in five points. Unless given others, in the words for one who has agreed already.
Column {
    id: summary

    property string title: localized("onboarding_consent_title")
    property string detail: localized("onboarding_consent_subtitle")
    property var points: [localized("onboarding_consent_item1"), localized("onboarding_consent_item2"),
        localized("onboarding_consent_item3"), localized("onboarding_consent_item4"), localized("onboarding_consent_item5")]
    property string note: localized("onboarding_consent_note")
    property real symbolSize: 48
    readonly property string words: [title, detail, ...points, note].join("\n")

    width: parent.width
    spacing: 10

    Symbol {
        anchors.horizontalCenter: parent.horizontalCenter
        name: "hand.raised.fill"
        size: summary.symbolSize
        color: Theme.accentFill
    }
    CentredLabel { text: summary.title; font.pixelSize: 24; font.weight: Font.Bold; Accessible.role: Accessible.Heading }
    CentredLabel { text: summary.detail; color: Qt.alpha(Theme.primaryText, 0.7); bottomPadding: 4 }
    Column {
        anchors.horizontalCenter: parent.horizontalCenter
        spacing: 10
        Repeater {
            model: ["number.circle.fill", "desktopcomputer", "info.circle.fill", "envelope.circle.fill", "star.circle.fill"]
            MacConsentItem {
                required property string modelData
                required property int index
                maximumWidth: summary.width
                symbol: modelData
                text: summary.points[index]
            }
        }
    }
    CentredLabel { text: summary.note; style: Label.Footnote; color: Theme.secondaryText; topPadding: 4 }
}
