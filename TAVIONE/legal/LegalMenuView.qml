import QtQuick
import TAVIONE
import TAVIUIKit

/// The small print: a menu, and the texts that it leads to, under one header. `finished` asks to be closed.
FocusScope {
    id: view

    signal finished()

    // The header stands above the pages.
    Keys.forwardTo: [stack]

    LegalMenuModel { id: viewModel }

    PageHeader {
        id: header
        width: parent.width
        title: viewModel.title
        canGoBack: viewModel.path.length > 0
        closable: true
        onBack: viewModel.path = []
        onClosed: view.finished()
    }
    PageStack {
        id: stack
        anchors { fill: parent; topMargin: header.height }
        focus: true
        path: viewModel.path
        onBack: viewModel.path = []
        first: LegalMenu { menu: viewModel }
        pages: ({ privacy_policy: privacy, terms_of_service: terms, license_agreement: agreement,
                  legal_open_source_licenses: licences })
    }
    Component { id: privacy; LegalDocumentView { documentType: "privacy_policy" } }
    Component { id: terms; LegalDocumentView { documentType: "terms_of_service" } }
    Component { id: agreement; LegalDocumentView { documentType: "license_agreement" } }
    Component { id: licences; AcknowledgementsView {} }

    Sheet {
        value: viewModel.showConsentNotice
        minimumWidth: 480
        idealHeight: 620
        onDismissed: viewModel.showConsentNotice = false
        ConsentNoticeView {
            source: "settings"
            radius: 16
            onClosed: viewModel.showConsentNotice = false
        }
    }
}
