import QtQuick
import TAVIONE
import TAVIUIKit

/// A screen whose sections come from the service. They spread over its height, and scroll where they don't fit.
FocusScope {
    id: view

    readonly property real factor: viewModel.scaleFor(width, height)

    focus: true
    Theme.dark: true
    Accessible.role: Accessible.AlertMessage
    Accessible.name: Array.from(viewModel.rows).filter(row => !row.isButton)
        .map(row => row.text.replace(" ⇄ ", "\n")).join("\n")
    Keys.onEscapePressed: viewModel.perform("close")

    LifecycleScreenModel { id: viewModel }

    TaviAppBackground {
        anchors.fill: parent
        radius: 16
    }
    ScrollArea {
        id: area
        anchors.fill: parent
        padding: 24
        topPadding: 16
        bottomPadding: 24 * view.factor
        maximumWidth: 520
        spacing: 0

        Loader {
            width: parent.width
            height: active ? 226 * view.factor : 0
            active: viewModel.hasHero
            sourceComponent: Item {
                PardixHeroView { y: 12 * view.factor; height: 210 * view.factor; Component.onCompleted: ++playToken }
            }
        }
        WordMark {
            id: wordmark
            anchors.horizontalCenter: parent.horizontalCenter
            bottomPadding: 4 + 10 * view.factor
            spacing: 0
            size: 22
            signWeight: Font.Bold
        }
        Column {
            id: list

            readonly property real room: view.height - area.topPadding - wordmark.y - wordmark.height - area.bottomPadding
            readonly property real needed: Array.from(children).reduce((sum, row) => sum + row.implicitHeight, 0)
            readonly property real spare: Math.max(0, room - needed - 1)

            width: parent.width
            topPadding: viewModel.growingGaps ? 0 : spare / 2

            Repeater {
                model: viewModel.rows
                Item {
                    id: place
                    required property lifecycleRow modelData

                    width: list.width
                    implicitHeight: section.height + modelData.gap * view.factor
                    height: implicitHeight + (modelData.gapGrows ? list.spare / viewModel.growingGaps : 0)

                    Loader {
                        id: section
                        y: place.modelData.offset * view.factor
                        width: parent.width
                        sourceComponent: place.modelData.isButton ? button : words
                    }
                    Component {
                        id: words
                        LifecycleText { row: place.modelData; factor: view.factor }
                    }
                    Component {
                        id: button
                        ActionButton {
                            height: place.modelData.isPrimary ? 52 : Math.max(40, implicitHeight)
                            text: place.modelData.text
                            kind: place.modelData.isPrimary ? ActionButton.Prominent : ActionButton.Link
                            capsule: true
                            size: 52
                            tint: Qt.rgba(0.05, 0.28, 0.15, 1)
                            ink: Qt.rgba(1, 1, 1, place.modelData.isPrimary ? 1 : 0.6)
                            font.pixelSize: place.modelData.isPrimary ? 16 : 15
                            font.weight: Font.DemiBold
                            onClicked: viewModel.perform(place.modelData.action)
                        }
                    }
                }
            }
        }
    }
    IconButton {
        anchors { top: parent.top; right: parent.right; margins: 6 }
        text: localized("close")
        symbol: "xmark.circle.fill"
        size: 24
        color: Qt.rgba(1, 1, 1, 0.55)
        plate: Qt.rgba(1, 1, 1, 0.12)
        onClicked: viewModel.perform("close")
    }
}
