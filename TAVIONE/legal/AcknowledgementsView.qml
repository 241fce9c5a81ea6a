import QtQuick
import TAVIONE
import TAVIUIKit

/// The licences of the open-source software in the application.
LazyList {
    id: list

    objectName: "licences"
    model: viewModel.passages
    topMargin: 8

    header: Label {
        width: list.rowWidth
        text: localized("legal_libraries_note")
        color: Theme.secondaryText
    }
    delegate: Column {
        id: passage

        required property licencePassage modelData

        width: list.rowWidth
        // Licences are English, whatever the interface speaks.
        LayoutMirroring.enabled: false
        LayoutMirroring.childrenInherit: true

        Label {
            visible: text
            topPadding: 22
            bottomPadding: 8
            text: passage.modelData.title
            style: Label.Title2
            font.weight: Font.DemiBold
            Accessible.role: Accessible.Heading
        }
        Label {
            width: parent.width
            text: passage.modelData.text
            style: Label.Caption
            monospaced: true
        }
    }

    AcknowledgementsModel { id: viewModel }
}
