import QtQuick
import QtQuick.Layouts
import TAVIUIKit

/// The sign-in screen with its doors. What its host puts inside stands below them; the host's part in the attempts
/// is in AuthHooks.
FocusScope {
    id: view

    property string appName
    property color accentColor: Theme.successAccent
    property url logoImage
    /// Offers the guest door.
    property bool showSkip: false
    property bool closable: false
    property alias returningSignIn: viewModel.returningSignIn
    property alias linksApple: viewModel.linksApple
    property real currentUserId: 0
    readonly property alias offersCode: viewModel.offersCode
    default property alias extras: extras.data

    signal succeeded()
    signal dismissed()

    component Line: Label {
        Layout.fillWidth: true
        visible: text
        horizontalAlignment: Text.AlignHCenter
    }

    Theme.dark: true
    Keys.onEscapePressed: viewModel.isInBrowser ? viewModel.cancelWait() : dismissed()

    AuthViewModel { id: viewModel; currentUserId: view.currentUserId; onSucceeded: view.succeeded() }

    GlowBackground { anchors.fill: parent }
    ScrollArea {
        id: area
        anchors.fill: parent
        padding: 24
        topPadding: Math.max(20, (view.height - page.height) / 2)
        bottomPadding: 16
        maximumWidth: 380

        ColumnLayout {
            id: page
            width: parent.width
            spacing: 12

            Plate {
                Layout.alignment: Qt.AlignHCenter
                visible: logo.status !== Image.Ready
                size: 72
                symbol: "lock.shield.fill"
                tint: view.accentColor
            }
            Image {
                id: logo
                Layout.alignment: Qt.AlignHCenter
                visible: status === Image.Ready
                source: view.logoImage
                sourceSize.height: 72
            }
            Line { text: view.appName; style: Label.Title; font.weight: Font.Bold }
            Line { Layout.topMargin: -6; text: viewModel.subtitle; opacity: 0.82 }
            Line { text: viewModel.hint; style: Label.Callout; opacity: 0.72 }

            ActionButton {
                Layout.fillWidth: true
                Layout.topMargin: 12
                visible: view.showSkip && !view.linksApple
                kind: ActionButton.Tinted
                tint: view.accentColor
                size: 52
                text: localized("auth_guest_title")
                Accessible.description: localized("auth_guest_subtitle")
                onClicked: viewModel.submitDeviceAuth()
            }
            LabelledDivider { Layout.topMargin: 6; visible: !view.linksApple; text: localized("auth_block_taviid") }
            TaviEmailCodeSection {
                visible: !view.linksApple
                tint: view.accentColor
                onBusyChanged: if (busy) viewModel.errorMessage = ""
                onSucceeded: view.succeeded()
            }

            LabelledDivider {
                Layout.topMargin: 6
                visible: !view.linksApple && (viewModel.offersApple || viewModel.offersGoogle)
                text: localized("auth_block_oauth")
            }
            RowLayout {
                Layout.topMargin: view.linksApple ? 12 : 0
                visible: viewModel.offersApple || viewModel.offersGoogle
                spacing: 12
                DoorCard {
                    visible: viewModel.offersApple
                    symbol: "applelogo"
                    text: view.linksApple ? localized("auth_link_apple_title") : localized("auth_apple_title")
                    detail: busy ? localized("init_preparing_auth_title")
                        : view.linksApple ? localized("auth_link_apple_subtitle") : localized("auth_apple_subtitle")
                    busy: viewModel.appleFlowInFlight
                    onClicked: viewModel.startAppleFlow()
                }
                DoorCard {
                    visible: viewModel.offersGoogle && !view.linksApple
                    symbol: "g.circle.fill"
                    tint: Theme.errorAccent
                    text: localized("auth_google_title")
                    detail: viewModel.isInBrowser ? localized("auth_continue_in_browser")
                        : busy ? localized("init_preparing_auth_title") : localized("auth_google_subtitle")
                    busy: viewModel.googleFlowInFlight
                    onClicked: viewModel.startGoogleFlow()
                }
            }
            ActionButton {
                Layout.alignment: Qt.AlignHCenter
                visible: viewModel.isInBrowser
                size: 26
                text: localized("cancel")
                onClicked: viewModel.cancelWait()
            }
            ActionButton {
                Layout.alignment: Qt.AlignHCenter
                visible: view.linksApple
                kind: ActionButton.Link
                text: localized("auth_skip")
                Accessible.description: localized("auth_skip_hint")
                onClicked: view.dismissed()
            }
            Line {
                id: failure
                /// Where it ends. In a small window that is below the edge.
                readonly property real reach: text ? y + height : 0
                text: viewModel.errorMessage || viewModel.note
                style: Label.Callout
                color: viewModel.errorMessage ? Theme.errorText : Theme.secondaryText
                Accessible.role: Accessible.Notification
                onReachChanged: if (text) Qt.callLater(() => area.reveal(failure)) // qmllint disable type
            }

            ColumnLayout { id: extras; Layout.alignment: Qt.AlignHCenter; Layout.topMargin: 4; visible: children.length }
            Line {
                Layout.topMargin: 8
                text: `@${view.appName}, ${viewModel.year}`
                style: Label.Caption2
                color: Theme.tertiaryText
                Accessible.ignored: true
            }
        }
    }
    IconButton {
        anchors { top: parent.top; right: parent.right; margins: 10 }
        visible: view.closable
        symbol: "xmark.circle.fill"
        text: localized("close")
        Accessible.description: localized("auth_dismiss_hint")
        onClicked: view.dismissed()
    }

    ModalLayer {
        value: viewModel.isLoading
        dismissable: false
        Item {
            AuthWaitProgressView {
                anchors.centerIn: parent
                width: Math.min(implicitWidth, parent.width - 48)
                onCancelled: viewModel.cancelWait()
            }
        }
    }
}
