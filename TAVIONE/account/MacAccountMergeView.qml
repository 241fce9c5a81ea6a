import QtQuick
import TAVIONE
import TAVIUIKit

/// The linked accounts, with the application's screens for the merge code.
AccountMergeView {
    id: view

    showsCodeUses: true
    qrGeneratorView: QRCodeGeneratorView {}
    qrScannerView: QRCodeScannerView { onFinished: view.closeScanner() }
}
