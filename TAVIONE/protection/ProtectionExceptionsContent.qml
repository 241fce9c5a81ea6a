import QtQuick
import QtQuick.Layouts
import TAVIONE
import TAVIUIKit

/// The sites on which ads and trackers pass, and the field that adds one.
FocusScope {
    id: page

    signal back()
    signal opened(int route)

    ProtectionExceptionsModel {
        id: viewModel

        readonly property bool isSending: isAdding
        onIsSendingChanged: if (!isSending && !hasError) announcement.say(localized("protection_toast_added"))
    }
    Announcement { id: announcement }

    ProtectionList {
        id: list
        anchors.fill: parent
        model: viewModel.exceptions

        header: Column {
            width: list.rowWidth
            bottomPadding: 10

            ProtectionHeader {
                width: parent.width
                route: ProtectionRoute.Exceptions
                onBack: page.back()
            }
            ProtectionCard {
                width: parent.width
                leftPadding: 12
                rightPadding: 12
                borderColor: viewModel.hasError ? ProtectionPalette.red
                    : field.activeFocus ? Theme.accentFill : ProtectionPalette.cardBorder
                contentItem: RowLayout {
                    spacing: 10
                    InputField {
                        id: field
                        objectName: "domain"
                        Layout.fillWidth: true
                        kind: InputField.Address
                        title: localized("protection_exc_field")
                        placeholderText: "example.com"
                        font.pixelSize: 17
                        background: null
                        value: viewModel.input
                        readOnly: viewModel.isAdding
                        onEdited: value => viewModel.input = value
                        onAccepted: viewModel.submit()
                    }
                    ActionButton {
                        text: localized("protection_exc_add")
                        kind: ActionButton.Prominent
                        tint: ProtectionPalette.green
                        capsule: true
                        size: 34
                        busy: viewModel.isAdding
                        enabled: viewModel.canAdd
                        onClicked: {
                            field.forceActiveFocus()
                            viewModel.submit()
                        }
                    }
                }
            }
            ProtectionFootnote {
                width: parent.width
                visible: text
                text: viewModel.hint
                font.weight: Font.DemiBold
                color: viewModel.hasError ? ProtectionPalette.red : ProtectionPalette.orange
                Accessible.role: Accessible.Notification
            }
            ProtectionFootnote { width: parent.width; bottomPadding: 14; text: localized("protection_exc_note") }
            ProtectionLink {
                width: parent.width
                symbol: "nosign"
                text: localized("protection_sites")
                color: ProtectionPalette.card
                borderColor: ProtectionPalette.cardBorder
                borderWidth: 2
                radius: 22
                onClicked: page.opened(ProtectionRoute.Sites)
            }
        }

        delegate: ProtectionListRow {
            id: row

            required property protectionExceptionRow modelData

            trailing: numberText(viewModel.count)
            rowHeight: 58

            ProtectionTexts {
                text: row.modelData.title
                title.elide: Text.ElideMiddle
                detail: row.modelData.detail
            }
            IconButton {
                text: localized("delete")
                symbol: "minus.circle.fill"
                size: 20
                color: "white"
                plate: ProtectionPalette.red
                enabled: viewModel.canDelete
                Accessible.description: row.modelData.title
                onClicked: viewModel.remove(row.modelData.domain)
            }
        }

        footer: Column {
            width: list.rowWidth
            topPadding: viewModel.count ? 0 : 28
            ProtectionFootnote { width: parent.width; visible: viewModel.count; text: localized("protection_exc_shared") }
            EmptyState {
                width: parent.width
                visible: !viewModel.count
                symbol: "checkmark.circle"
                title: localized("protection_exc_empty_t")
                text: localized("protection_exc_empty_s")
            }
        }
    }
}
