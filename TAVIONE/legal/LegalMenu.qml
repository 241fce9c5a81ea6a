import QtQuick
import TAVIONE
import TAVIUIKit

/// The first page of LegalMenuView.
GroupedForm {
    id: form

    required property LegalMenuModel menu

    component Entry: ActionRow {
        id: row

        property string picture
        property color tint

        leading: Plate { symbol: row.picture; tint: Theme.readable(row.tint, Theme.ground); size: 32 }
        mark: "chevron.right"
    }
    component PageEntry: Entry {
        required property LegalMenuModel menu
        property string page

        mark: menu.isOnTheWeb(page) ? "arrow.up.right" : "chevron.right"
        onClicked: menu.open(page)
    }

    topPadding: 12

    AboutSettingsModel { id: about }

    FormSection {
        Entry {
            text: localized("onboarding_consent_title")
            picture: "hand.raised.fill"
            tint: "#40c8e0"
            onClicked: form.menu.showConsentNotice = true
        }
        PageEntry {
            menu: form.menu
            page: "privacy_policy"
            text: localized("legal_privacy_policy")
            picture: "lock.shield.fill"
            tint: Theme.accentFill
        }
        PageEntry {
            menu: form.menu
            page: "terms_of_service"
            text: localized("legal_terms_of_service")
            picture: "doc.text.fill"
            tint: Theme.successAccent
        }
        PageEntry {
            menu: form.menu
            page: "license_agreement"
            text: localized("legal_license_agreement")
            picture: "checkmark.seal.fill"
            tint: Theme.warningAccent
        }
        PageEntry {
            menu: form.menu
            page: "legal_open_source_licenses"
            text: localized("legal_open_source_licenses")
            picture: "text.book.closed.fill"
            tint: "#bf5af2"
        }
    }
    Column {
        width: parent.width
        topPadding: 12
        spacing: 8
        Symbol { anchors.horizontalCenter: parent.horizontalCenter; name: "shield.checkered"; size: 50; color: Theme.accentFill }
        Label { anchors.horizontalCenter: parent.horizontalCenter; text: localized("app_name"); style: Label.Headline }
        Label {
            anchors.horizontalCenter: parent.horizontalCenter
            text: about.versionText
            style: Label.Caption
            color: Theme.secondaryText
        }
    }
}
