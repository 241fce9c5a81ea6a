import QtQuick
import TAVIUIKit

/// Narrows a list while one types. Escape and the cross empty it.
InputField {
    id: field

    symbol: "magnifyingglass"
    title: localized("search")
    after: 34
    Keys.onEscapePressed: event => {
        event.accepted = text
        clearAll()
    }

    function clearAll() {
        clear()
        textEdited()
    }

    IconButton {
        anchors { right: parent.right; rightMargin: 4; verticalCenter: parent.verticalCenter }
        visible: field.text
        symbol: "xmark.circle.fill"
        text: localized("a11y_clear")
        size: 13
        onClicked: field.clearAll()
    }
}
