import QtQuick
import TAVIONE
import TAVIUIKit

/// The main screen of the protection.
FocusScope {
    id: view

    property alias filterActive: viewModel.filterActive

    signal opened(int route)

    ProtectionContentModel { id: viewModel }

    ScrollArea {
        anchors.fill: parent
        topPadding: 8
        spacing: 10

        PageHeader {
            width: parent.width
            margin: 0
            title: localized("tab_protection")
            ProtectionSettingsButton {
                visible: viewModel.showsSettings
                onClicked: view.opened(ProtectionRoute.Settings)
            }
        }
        ProtectionStatusCard {
            width: parent.width
            phase: viewModel.phase
            title: viewModel.title
            detail: viewModel.detail
            onRetried: viewModel.retry()
        }
        Repeater {
            model: viewModel.categories
            ProtectionCategoryCard {
                width: parent?.width ?? 0
                dayLabels: viewModel.dayLabels
                showsSwitch: viewModel.showsSwitches
                canChange: viewModel.canChange
                onEdited: value => viewModel.setKind(modelData.kind, value)
            }
        }
        ProtectionFootnote {
            width: parent.width
            visible: viewModel.showsNote
            text: localized("protection_note")
            font.pixelSize: 12
            topPadding: 2
        }
    }
}
