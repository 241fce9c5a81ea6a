import QtQuick
import TAVIONE
import TAVIUIKit

/// What the application collects, to read again. `closed` follows its button.
TaviAppBackground {
    id: view

    /// Where it was opened from.
    property string source

    signal closed()

    Theme.dark: true
    implicitWidth: 480
    implicitHeight: 560
    Component.onCompleted: viewModel.noteShown(source)

    ConsentNoticeModel { id: viewModel }

    CentredColumn {
        anchors.fill: parent
        ConsentSummary {}
        CentredLabel { text: localized("onboarding_consent_legal"); style: Label.Footnote; color: Theme.secondaryText }
        LinkText {
            width: parent.width
            source: viewModel.links
            font.pixelSize: 11
            horizontalAlignment: Text.AlignHCenter
            bottomPadding: 8
        }
        GoOnButton {
            width: parent.width
            text: localized("close")
            onClicked: {
                viewModel.noteClosed(view.source)
                view.closed()
            }
        }
    }
}
