import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import TAVIONE
import TAVIUIKit

/// The tour: six illustrated pages, and what the application collects.
FocusScope {
    id: view

    readonly property list<Component> pages: [
        Component {
            MacOnboardingPageView {
                symbol: "checkmark.shield.fill"; tint: Theme.successAccent
                title: localized("onboarding_welcome_title"); detail: localized("onboarding_welcome_short")
                features: viewModel.hasTray ? [["cursorarrow.click", localized("onboarding_welcome_tap_mac")]] : []
            }
        },
        Component {
            MacOnboardingPageView {
                symbol: "lock.shield.fill"; tint: Theme.accentCyan
                title: localized("onboarding_protocol_title"); detail: localized("onboarding_protocol_subtitle")
                features: [["arrow.triangle.2.circlepath", localized("onboarding_protocol_evolving")]]
            }
        },
        Component {
            MacOnboardingPageView {
                symbol: "server.rack"; tint: Theme.accentCyan
                title: localized("onboarding_infra_title"); detail: localized("onboarding_infra_subtitle")
                features: [["clock.arrow.2.circlepath", localized("onboarding_infra_evolving")]]
            }
        },
        Component {
            MacOnboardingPageView {
                symbol: "star.circle.fill"; tint: "#ffd60a"
                title: localized("onboarding_sub_title"); detail: localized("onboarding_sub_subtitle")
                features: [["qrcode", localized("onboarding_sub_import")]]
            }
        },
        Component {
            MacOnboardingPageView {
                symbol: "lock.shield.fill"; tint: Theme.accentFill
                title: localized("onboarding_privacy_title"); detail: localized("onboarding_privacy_subtitle")
                features: [["display.2", localized("onboarding_privacy_devices")], ["trash", localized("onboarding_privacy_delete")]]
            }
        },
        Component {
            MacOnboardingPageView {
                symbol: "questionmark.circle.fill"; tint: Theme.warningAccent
                title: localized("onboarding_support_title")
                features: [["globe", localized("onboarding_support_website")],
                    ["envelope.fill", localized("onboarding_support_email")],
                    ["megaphone.fill", localized("onboarding_support_channel")],
                    ["bubble.left.and.text.bubble.right.fill", localized("onboarding_support_group")],
                    ["star.fill", localized("onboarding_support_reviews")]]
            }
        },
        Component {
            CentredColumn {
                Accessible.role: Accessible.Notification
                Accessible.name: localized("onboarding_consent_title")
                ConsentSummary { symbolSize: 36; spacing: 6 }
            }
        }
    ]

    focus: true
    Theme.dark: true

    MacOnboardingModel { id: viewModel }

    MacOnboardingBackground { anchors.fill: parent }
    PageSlider {
        anchors { left: parent.left; right: parent.right; top: parent.top; bottom: dots.top; topMargin: 16 }
        page: viewModel.currentPage
        Loader {
            required property int page
            sourceComponent: view.pages[page]
            // Or a screen reader would be told when the page goes, too.
            T.StackView.onDeactivated: item.Accessible.ignored = true
        }
    }
    ActionButton {
        anchors { right: parent.right; top: parent.top; margins: 16 }
        kind: ActionButton.Link
        ink: Theme.secondaryText
        takesKeyboard: false
        text: localized("skip")
        onClicked: viewModel.finish()
    }
    PageDots {
        id: dots
        anchors { horizontalCenter: parent.horizontalCenter; bottom: buttons.top; bottomMargin: 16 }
        height: 9
        count: viewModel.totalPages
        value: viewModel.currentPage
        tint: Theme.successAccent
        currentSize: 9
    }
    RowLayout {
        id: buttons
        anchors { left: parent.left; right: parent.right; bottom: parent.bottom; margins: 32; bottomMargin: 24 }
        spacing: 12
        ActionButton {
            visible: viewModel.currentPage > 0
            size: 44
            text: localized("back")
            onClicked: viewModel.back()
        }
        GoOnButton {
            Layout.fillWidth: true
            focus: true
            text: viewModel.isAtEnd ? localized("get_started") : localized("next")
            onClicked: viewModel.forward()
        }
    }
}
