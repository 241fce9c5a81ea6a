import QtQuick
import TAVIONE
import TAVIUIKit

/// The flag of the country into which the device has come. It goes by itself, or with a click.
ModalLayer {
    id: overlay

    readonly property RegionChangedModel viewModel: RegionChangedModel {}

    value: viewModel.country
    dimming: 0.35
    onDismissed: viewModel.dismiss()

    Item {
        Announcement { words: overlay.viewModel.title }
        Card {
            anchors.centerIn: parent
            width: Math.min(parent.width - 64, 280)
            scale: 0.9 + 0.1 * overlay.presence
            padding: 24
            radius: 18
            raised: true

            contentItem: Column {
                spacing: 10
                Flag {
                    anchors.horizontalCenter: parent.horizontalCenter
                    country: overlay.shown ?? ""
                    size: 44
                }
                Label {
                    width: parent.width
                    text: overlay.viewModel.title
                    style: Label.Headline
                    horizontalAlignment: Text.AlignHCenter
                }
            }
        }
        MouseArea {
            anchors.fill: parent
            onClicked: overlay.dismiss()
            onDoubleClicked: {}
        }
    }
}
