import QtQuick
import QtQuick.Layouts
import TAVIUIKit

/// Fills a window while the service is reached through its own channel, where it is blocked.
ScrollArea {
    id: view

    required property RestrictedRegionModel viewModel
    property bool cancellable: false
    readonly property bool isCompact: height < 700

    signal cancelled()

    component Line: Label {
        Layout.fillWidth: true
        horizontalAlignment: Text.AlignHCenter
    }

    maximumWidth: 380
    padding: 40
    topPadding: Math.max(isCompact ? 20 : 40, (height - column.height) / 2)
    bottomPadding: 40

    ColumnLayout {
        id: column
        width: parent.width
        spacing: 8

        Line {
            text: localized("init_restricted_area")
            style: view.isCompact ? Label.Headline : Label.Title2
            font.weight: Font.Bold
        }
        Line {
            text: view.viewModel.subtitle
            style: view.isCompact ? Label.Caption : Label.Subheadline
            color: Theme.secondaryText
        }
        Line {
            Layout.topMargin: view.isCompact ? 24 : 48
            Layout.bottomMargin: Layout.topMargin
            text: localized("init_please_wait")
            style: view.isCompact ? Label.Title3 : Label.Title2
            font.weight: Font.Bold

            SequentialAnimation on opacity {
                running: Motion.allowed
                loops: Animation.Infinite
                alwaysRunToEnd: true
                NumberAnimation { to: 0.3; duration: 1000; easing.type: Easing.InOutQuad }
                NumberAnimation { to: 1; duration: 1000; easing.type: Easing.InOutQuad }
            }
        }
        ProgressLine {
            Layout.fillWidth: true
            value: view.viewModel.progress
            tint: Theme.warningAccent

            ShimmerBar {
                anchors.verticalCenter: parent.verticalCenter
                width: parent.width
                color: "transparent"
                tint: Theme.warningAccent
                opacity: 0.5
            }
        }
        Line { text: view.viewModel.status; style: Label.Caption; color: Theme.secondaryText }
        ColumnLayout {
            Layout.alignment: Qt.AlignHCenter
            Layout.fillWidth: false
            Layout.topMargin: 8
            visible: steps.count > 0
            spacing: 4

            Repeater {
                id: steps
                model: view.viewModel.completedSteps
                RowLayout {
                    id: step
                    required property string modelData
                    spacing: 6
                    Symbol { name: "checkmark.circle.fill"; size: 10; color: Theme.successAccent }
                    Label {
                        Layout.maximumWidth: column.width - 20
                        text: step.modelData
                        style: Label.Caption2
                        color: Theme.secondaryText
                    }
                }
            }
        }
        ActionButton {
            Layout.alignment: Qt.AlignHCenter
            Layout.topMargin: 16
            visible: view.cancellable
            text: localized("cancel")
            onClicked: view.cancelled()
        }
    }
}
