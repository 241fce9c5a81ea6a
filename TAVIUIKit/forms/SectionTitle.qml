import QtQuick
import TAVIUIKit

/// The heading above rows that belong together.
Label {
    leftPadding: 14
    rightPadding: 14
    style: Label.Headline
    Accessible.role: Accessible.Heading
}
