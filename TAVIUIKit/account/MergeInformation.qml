import QtQuick
import TAVIUIKit

/// What merging two accounts does.
Column {
    id: information

    property bool showsCodeUses: false

    leftPadding: 48
    rightPadding: 48
    bottomPadding: 14
    spacing: 4

    component Line: Label {
        width: information.width - information.leftPadding - information.rightPadding
        style: Label.Footnote
        color: Theme.secondaryText
    }
    component Heading: Line {
        topPadding: 8
        font.weight: Font.DemiBold
        color: Theme.primaryText
    }
    component Benefit: Row {
        property alias text: benefit.text
        width: information.width - information.leftPadding - information.rightPadding
        spacing: 6
        Symbol { anchors.verticalCenter: parent.verticalCenter; name: "checkmark"; size: 10; color: Theme.positiveText }
        Label { id: benefit; style: Label.Footnote; color: Theme.secondaryText }
    }

    Line { text: localized("merge_info_description"); bottomPadding: 6 }
    Benefit { text: localized("merge_info_benefits_1") }
    Benefit { text: localized("merge_info_benefits_2") }
    Benefit { text: localized("merge_info_benefits_3") }
    Heading { text: localized("merge_info_how_title") }
    Line { text: localized("merge_info_how_1") }
    Line { text: localized("merge_info_how_2") }
    Line { text: localized("merge_info_how_3") }
    Line { text: localized("merge_info_how_4") }
    Heading { text: localized("merge_info_transfers_title") }
    Line { text: localized("merge_info_transfers") }
    Heading { text: localized("merge_info_important_title"); color: Theme.readable(Theme.warningAccent, Theme.ground) }
    Line { text: localized("merge_info_important"); color: Theme.readable(Theme.warningAccent, Theme.ground) }
    Column {
        visible: information.showsCodeUses
        topPadding: 6
        spacing: 4

        Heading { text: localized("merge_uses_title") }
        Heading { text: localized("merge_uses_device_t") }
        Line { text: localized("merge_uses_device_b") }
        Heading { text: localized("merge_uses_tg_t") }
        Line { text: localized("merge_uses_tg_b") }
        Heading { text: localized("merge_uses_tgauto_t") }
        Line { text: localized("merge_uses_tgauto_b") }
    }
}
