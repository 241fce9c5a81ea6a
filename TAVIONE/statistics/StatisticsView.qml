import QtQuick
import TAVIONE
import TAVIUIKit

/// A card of time and traffic for the account and each imported configuration, and the last thirty days.
ScrollArea {
    id: view

    maximumWidth: 620
    spacing: 16

    StatisticsViewModel { id: viewModel; shown: view.Motion.onScreen }
    Shortcut { sequence: "F5"; enabled: viewModel.shown; onActivated: viewModel.load() }

    Item {
        width: parent.width
        height: cards.height
        visible: !viewModel.errorMessage

        Column {
            id: cards
            width: parent.width
            spacing: 16
            ProfileStatCard {
                visible: viewModel.isLoading
                isPlaceholder: true
                Accessible.name: localized("statistics_loading")
            }
            Repeater {
                model: viewModel.cards
                ProfileStatCard {
                    required property profileStats modelData
                    name: modelData.name
                    owner: modelData.owner
                    figures: modelData.figures
                    borderColor: ({ blue: Theme.accentFill, orange: Theme.warningAccent, green: Theme.successAccent })
                        [modelData.borderColor] ?? "transparent"
                }
            }
        }
        IconButton {
            anchors { top: parent.top; right: parent.right; margins: 10 }
            visible: viewModel.cards.length
            text: localized("statistics_reload")
            help: text
            symbol: "arrow.clockwise"
            size: 13
            busy: viewModel.isRefreshing
            onClicked: viewModel.load()
        }
    }
    StatisticsTrafficCard {
        width: parent.width
        visible: viewModel.hasChart
        chart: viewModel.chart
    }
    Item {
        width: parent.width
        height: Math.max(failure.height, view.height - 2 * view.padding)
        visible: viewModel.errorMessage
        EmptyState {
            id: failure
            anchors.verticalCenter: parent.verticalCenter
            width: parent.width
            symbol: "exclamationmark.triangle"
            tint: Theme.errorAccent
            title: viewModel.errorMessage
            ActionButton { text: localized("retry"); onClicked: viewModel.load() }
        }
    }
}
