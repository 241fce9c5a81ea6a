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
        leftPadding: 18
        rightPadding: 18
        topPadding: 14
        bottomPadding: 8
    }
    Words {
        Layout.fillWidth: true
        text: title.text
        Accessible.role: Accessible.Heading
    }
    Words {
        visible: title.trailing
        text: title.trailing
    }
}
