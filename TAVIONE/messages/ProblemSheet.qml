import QtQuick
import QtQuick.Layouts
import TAVIUIKit

/// Explains why there is no connection, and what the person can try. Whoever keeps its `value` asks
/// `passesNoticeGate()` first.
Sheet {
    id: sheet

    enum Kind { Connection, NoInternet, Generic, PersonalConfig }

    property int kind: ProblemSheet.Generic
    readonly property bool offersRetry: kind === ProblemSheet.PersonalConfig

    /// Comes after `dismissed`.
    signal retried()

    minimumWidth: 380
    idealWidth: 420

    ColumnLayout {
        spacing: 0

        ScrollArea {
            Layout.fillWidth: true
            Layout.fillHeight: true
            padding: 24
            bottomPadding: 12
            spacing: 10

            Plate {
                anchors.horizontalCenter: parent.horizontalCenter
                round: true
                size: 56
                symbol: sheet.offersRetry ? "key.fill" : "wifi.exclamationmark"
                tint: Theme.warningAccent
            }
            Label {
                width: parent.width
                text: sheet.offersRetry ? localized("problem_personal_config_title") : localized("problem_connection_title")
                style: Label.Title
                font.weight: Font.Bold
                horizontalAlignment: Text.AlignHCenter
                Accessible.role: Accessible.Heading
            }
            Label {
                width: parent.width
                text: sheet.offersRetry ? localized("problem_personal_config_body") : localized("problem_connection_body")
                font.pixelSize: 14
                color: Theme.secondaryText
                horizontalAlignment: Text.AlignHCenter
                bottomPadding: 8
            }
            FormSection {
                Repeater {
                    model: sheet.offersRetry ? [] : [localized("problem_connection_tip1"), localized("problem_connection_tip2"),
                                                     localized("problem_connection_tip3")]
                    FormRow {
                        required property string modelData
                        text: modelData
                        leading: StatusDot { x: 7; tint: Theme.successAccent }
                    }
                }
            }
        }
        ActionButton {
            Layout.fillWidth: true
            Layout.margins: 24
            Layout.topMargin: 8
            Layout.bottomMargin: sheet.offersRetry ? 8 : 24
            focus: true
            size: 44
            kind: ActionButton.Prominent
            tint: Theme.successAccent
            text: sheet.offersRetry ? localized("problem_personal_config_retry") : localized("problem_got_it")
            onClicked: {
                sheet.dismiss()
                if (sheet.offersRetry)
                    sheet.retried()
            }
        }
        ActionButton {
            Layout.fillWidth: true
            Layout.margins: 24
            Layout.topMargin: 0
            visible: sheet.offersRetry
            size: 44
            text: localized("problem_personal_config_later")
            onClicked: sheet.dismiss()
        }
    }
}
