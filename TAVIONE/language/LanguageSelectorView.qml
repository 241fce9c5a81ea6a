import QtQuick
import TAVIONE
import TAVIUIKit

/// The picker of the interface's language. `finished` follows a choice.
GroupedForm {
    id: view

    signal finished()

    LanguageSelectorModel { id: viewModel }

    FormSection {
        Repeater {
            model: viewModel.languages
            ActionRow {
                required property languageRow modelData
                readonly property bool isCurrent: modelData.code === viewModel.current

                text: modelData.name
                detail: modelData.nativeName
                leading: Flag { country: modelData.country }
                mark: isCurrent ? "checkmark" : ""
                markColor: Theme.accentFill
                checkable: true
                checked: isCurrent
                onClicked: {
                    viewModel.choose(modelData.code)
                    view.finished()
                }
            }
        }
    }
}
