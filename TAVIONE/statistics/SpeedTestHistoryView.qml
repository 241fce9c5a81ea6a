import QtQuick
import TAVIONE
import TAVIUIKit

/// The results of earlier speed tests.
Item {
    implicitWidth: 480
    implicitHeight: 420

    SpeedTestHistoryModel { id: viewModel }

    LazyList {
        id: list
        anchors.fill: parent
        spacing: 8
        activeFocusOnTab: count > 0
        model: viewModel.history
        delegate: SpeedTestHistoryRow {
            required property speedTestHistoryItem modelData
            width: list.rowWidth
            item: modelData
        }
    }
    EmptyState {
        anchors.centerIn: parent
        width: parent.width - 40
        visible: list.count === 0
        symbol: "speedometer"
        title: localized("no_speed_test_results")
        text: localized("speed_test_empty_description")
    }
}
