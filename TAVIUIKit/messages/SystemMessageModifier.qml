import QtQuick
import TAVIUIKit

/// Shows the SystemMessage that `item` holds, over the window in which it stands. `closed` asks to clear it, if it
/// is still the one of that id.
ModalLayer {
    id: modifier

    property alias item: modifier.value

    signal closed(var id)

    dismissable: false

    Item {
        SystemMessageCard {
            anchors.centerIn: parent
            scale: 0.94 + 0.06 * modifier.presence
            message: modifier.shown
            onFinished: id => modifier.closed(id)
        }
    }
}
