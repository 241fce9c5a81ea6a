import QtQuick
import QtQuick.Layouts
import TAVIUIKit

Ground {
    width: 720

    GridLayout {
        columns: 2
        columnSpacing: 24
        rowSpacing: 16

        component Wide: InputField { Layout.fillWidth: true }

        Wide { title: "Name" }
        Wide { title: "Name"; value: "Robin Ashdown"; focus: true }
        Wide { kind: InputField.Address; title: "E-mail address"; symbol: "envelope" }
        Wide { kind: InputField.Address; symbol: "envelope"; value: "robin@example"; invalid: true }
        Wide { kind: InputField.Password; title: "Password" }
        Wide { kind: InputField.Password; value: "correct horse" }
        Wide { kind: InputField.Code; title: "Code from the message" }
        Wide { kind: InputField.Code; value: "402917" }
        GrowingField { Layout.fillWidth: true; Layout.alignment: Qt.AlignTop; title: "Ask anything" }
        GrowingField { Layout.fillWidth: true; title: "Ask anything"; value: "It connects, and after about a minute the pages stop loading.\nOn the other laptop all is well." }
        TextBox { Layout.fillWidth: true; title: "What went wrong?" }
        TextBox { Layout.fillWidth: true; lines: 4; value: "One\ntwo\nthree\nfour\nfive\nsix" }
        RowLayout {
            spacing: 12
            ModelSwitch { text: "off" }
            ModelSwitch { text: "on"; value: true }
            ModelSwitch { text: "off"; enabled: false }
            ModelSwitch { text: "on"; value: true; enabled: false }
        }
        Segments {
            Layout.fillWidth: true
            value: 7
            options: [{ text: "Today", value: 1 }, { text: "7 days", value: 7 }, { text: "30 days", value: 30 }]
        }
    }
}
