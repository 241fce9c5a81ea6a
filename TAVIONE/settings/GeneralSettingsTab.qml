import QtQuick
import TAVIONE
import TAVIUIKit

/// How the application looks, and what it speaks.
GroupedForm {
    id: view

    property bool choosesLanguage: false

    FormSection {
        TaviThemeRow {}
        ActionRow {
            text: localized("language_title")
            symbol: "globe"
            mark: "chevron.right"
            onClicked: view.choosesLanguage = true
        }
    }
    Sheet {
        value: view.choosesLanguage
        title: localized("language_title")
        minimumWidth: 420
        idealHeight: 560
        onDismissed: view.choosesLanguage = false
        LanguageSelectorView { onFinished: view.choosesLanguage = false }
    }
}
