import QtQuick
import TAVIONE
import TAVIUIKit

/// One of the service's legal texts. Tab goes from link to link, and Return opens the one that it has reached.
FocusScope {
    id: view

    required property string documentType

    Component.onCompleted: viewModel.load(documentType)

    LegalDocumentModel { id: viewModel }
    Announcement { id: announcement }

    Column {
        anchors.centerIn: parent
        visible: viewModel.isLoading
        spacing: 10
        Spinner { anchors.horizontalCenter: parent.horizontalCenter; size: 20 }
        Label { text: localized("loading"); color: Theme.secondaryText }
    }
    EmptyState {
        anchors.centerIn: parent
        width: parent.width - 40
        visible: viewModel.error
        symbol: "exclamationmark.triangle.fill"
        tint: Theme.warningAccent
        title: localized("failed_to_load_document")
        text: viewModel.error
        ActionButton { text: localized("retry"); onClicked: viewModel.load(view.documentType) }
    }
    ScrollArea {
        id: area
        anchors.fill: parent
        visible: viewModel.htmlContent
        maximumWidth: 620
        topPadding: 8

        SelectableLabel {
            id: page

            readonly property var links: length ? viewModel.linksIn(textDocument) : []
            /// The link that has the keyboard; before the first, the text as a whole has it.
            property int reached: -1

            function step(event, by) {
                event.accepted = reached + by >= 0 && reached + by < links.length
                if (!event.accepted)
                    return
                reached += by
                select(links[reached].start, links[reached].end)
                announcement.say(selectedText)
                area.scrollTo(cursorRectangle.y - area.height / 2)
            }

            objectName: "document"
            width: parent.width
            textFormat: TextEdit.RichText
            text: `${viewModel.styleSheet(Theme.dark)}<body>${viewModel.htmlContent}</body>`
            font.pixelSize: 14
            selectByKeyboard: false
            Keys.onTabPressed: event => step(event, 1)
            Keys.onBacktabPressed: event => step(event, -1)
            Keys.onReturnPressed: event => { if (!event.isAutoRepeat) viewModel.open(links[reached]?.url ?? "") }
            Keys.onEnterPressed: event => { if (!event.isAutoRepeat) viewModel.open(links[reached]?.url ?? "") }
            onActiveFocusChanged: reached = -1
            onLinkActivated: link => { if (!menuOpened) viewModel.open(link) }

            HoverHandler { cursorShape: page.hoveredLink ? Qt.PointingHandCursor : Qt.IBeamCursor }
        }
    }
}
