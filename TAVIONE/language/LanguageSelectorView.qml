import QtQuick
import TAVIONE
import TAVIUIKit

/// The picker of the interface's language. `finished` follows a choice.
GroupedForm {
    id: view

    signal finished()

    LanguageSelectorModel { id: model }

    FormSection {
        Repeater {
            model: model.languages
            ActionRow {
                required property var modelData
                readonly property bool isCurrent: modelData.code === model.current

                text: modelData.name
                detail: modelData.nativeName
                leading: Flag { country: modelData.country }
                mark: isCurrent ? "checkmark" : ""
                markColor: Theme.accentFill
                Accessible.role: Accessible.RadioButton
                Accessible.checked: isCurrent
                onClicked: {
                    model.choose(modelData.code)
                    view.finished()
                }
            }
        }
    }
}
