import QtQuick

/// A country's flag, by its code of two letters or as the emoji that the service sends.
Text {
    property string country
    property real size: 20

    text: /^[a-z]{2}$/i.test(country)
        ? String.fromCodePoint(...[...country.toUpperCase()].map(letter => letter.codePointAt(0) + 127397)) : country
    textFormat: Text.PlainText
    font.family: "Noto Color Emoji"
    font.pixelSize: size
    Accessible.ignored: true
}
