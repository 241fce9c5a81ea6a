import QtQuick
import TAVIONE
import TAVIUIKit

/// The service's cards, which take turns. Without any it has no height.
Item {
    id: carousel

    property real horizontalPadding: 16
    readonly property bool onScreen: Motion.onScreen

    implicitHeight: pager.visible ? pager.implicitHeight : 0
    onOnScreenChanged: if (onScreen) viewModel.appear()

    CardCarouselModel { id: viewModel }

    Pager {
        id: pager
        objectName: "cards"
        anchors { fill: parent; leftMargin: carousel.horizontalPadding - 5; rightMargin: anchors.leftMargin }
        visible: viewModel.count > 0
        model: viewModel.cards
        interval: 4500
        // The pages move, so the keyboard stays here.
        focusPolicy: Qt.TabFocus
        Keys.onReturnPressed: event => { if (!event.isAutoRepeat) viewModel.open(index) }
        Keys.onEnterPressed: event => { if (!event.isAutoRepeat) viewModel.open(index) }
        Keys.onSpacePressed: event => { if (!event.isAutoRepeat) viewModel.open(index) }
        delegate: Item {
            id: page
            required property int index
            required property cardRow modelData
            readonly property string title: modelData.title
            width: pager.width
            height: 120
            DynamicCardBanner {
                anchors { fill: parent; margins: 5 }
                card: page.modelData
                focusPolicy: Qt.NoFocus
                onClicked: viewModel.open(page.index)
            }
        }
    }
    Sheet {
        value: viewModel.showsDetail
        idealWidth: 420
        onDismissed: viewModel.showsDetail = false
        DynamicCardDetailSheet {
            card: viewModel.selected
            onActed: viewModel.actOnSelected()
            onClosed: viewModel.showsDetail = false
        }
    }
}
