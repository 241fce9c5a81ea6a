import QtQuick
import QtQuick.Layouts
import TAVIONE
import TAVIUIKit

/// The heading of what follows, perhaps with a remark at its other end.
RowLayout {
    id: title

    property string text
    property string trailing

    component Words: Label {
        font.pixelSize: 17
        font.weight: Font.DemiBold
        color: ProtectionPalette.textSecondary
        topPadding: 14
        bottomPadding: 8
    }
    Words {
        Layout.fillWidth: true
        leftPadding: 18
        text: title.text
        Accessible.role: Accessible.Heading
    }
    Words {
        rightPadding: 18
        visible: title.trailing
        text: title.trailing
    }
}
