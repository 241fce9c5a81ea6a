import QtQuick
import TAVIUIKit

/// A text that the person can mark and copy.
TextEdit {
    property bool monospaced: false
    /// A finger that has rested on a link opens the menu alone.
    readonly property alias menuOpened: menu.opened

    textFormat: TextEdit.PlainText
    readOnly: true
    selectByMouse: true
    activeFocusOnTab: true
    wrapMode: TextEdit.Wrap
    horizontalAlignment: TextEdit.AlignLeft
    color: Theme.primaryText
    selectionColor: Theme.accentFill
    selectedTextColor: "white"
    font.family: monospaced ? "JetBrains Mono" : Application.font.family
    font.pixelSize: 13
    Accessible.role: Accessible.StaticText
    Accessible.name: getText(0, length)

    EditMenu { id: menu }
}
