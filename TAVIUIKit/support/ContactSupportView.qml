import QtQuick
import QtQuick.Layouts
import TAVIUIKit

/// The two ways to the service's team, and what to tell them. `finished` asks to be closed.
FocusScope {
    id: view

    property string telegramURL
    property string websiteHelpURL

    signal finished()

    implicitWidth: 420
    implicitHeight: header.height + area.implicitHeight

    ContactSupportModel { id: viewModel }

    PageHeader {
        id: header
        width: parent.width
        title: localized("contact_support_nav_title")
        closable: true
        onClosed: view.finished()
    }
    ScrollArea {
        id: area
        anchors { fill: parent; topMargin: header.height }
        maximumWidth: 420
        topPadding: 8

        EmptyState {
            width: parent.width
            symbol: "bubble.left.and.exclamationmark.bubble.right"
            tint: Theme.accentFill
            title: localized("contact_support_title")
            text: localized("contact_support_body")
        }
        Item { width: 1; height: 1 }
        FormSection {
            RowLayout {
                width: parent.width
                SelectableLabel {
                    Layout.fillWidth: true
                    Layout.margins: 12
                    text: viewModel.information
                    monospaced: true
                    font.pixelSize: 11
                    color: Theme.secondaryText
                }
                CopyButton {
                    Layout.rightMargin: 12
                    Layout.leftMargin: 12
                    size: 26
                    value: viewModel.information
                }
            }
        }
        Item { width: 1; height: 1 }
        ActionButton {
            width: parent.width
            visible: view.telegramURL
            kind: ActionButton.Prominent
            size: 44
            symbol: "paperplane.fill"
            text: localized("contact_support_open_telegram")
            onClicked: DesktopServices.open(view.telegramURL)
        }
        ActionButton {
            width: parent.width
            visible: view.websiteHelpURL
            kind: ActionButton.Tinted
            size: 44
            symbol: "safari"
            text: localized("contact_support_open_website")
            onClicked: DesktopServices.open(view.websiteHelpURL)
        }
        ActionButton {
            anchors.horizontalCenter: parent.horizontalCenter
            kind: ActionButton.Link
            ink: Theme.secondaryText
            text: localized("close")
            onClicked: view.finished()
        }
    }
}
