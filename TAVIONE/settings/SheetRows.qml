import QtQuick
import TAVIUIKit

/// A row for each settingsPage of `pages`.
FormSection {
    id: section

    property var pages

    signal chosen(var page)

    Repeater {
        // By their count, so that the rows stay, and with them the keyboard, when the language changes.
        model: section.pages.length
        ActionRow {
            required property int index
            text: section.pages[index].text
            symbol: section.pages[index].symbol
            mark: "chevron.right"
            onClicked: section.chosen(section.pages[index])
        }
    }
}
