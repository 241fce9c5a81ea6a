import QtQuick
import TAVIUIKit

Ground {
    id: sheet
    property bool ready: false
    Component.onCompleted: ready = true
    width: 1116

    component Place: Rectangle {
        width: 340
        height: 400
        color: Theme.appBackgroundTop
        clip: true
        FormSection {
            x: 20; y: 20; width: parent.width - 40
            header: "Below"
            ActionRow { text: "Language"; valueText: "English"; symbol: "globe"; mark: "chevron.right" }
            ActionRow { text: "Legal"; symbol: "doc.text.fill"; mark: "chevron.right" }
        }
    }
    Grid {
        columns: 3
        spacing: 20

        Place { id: a; SystemMessageModifier { covered: a; item: sheet.ready && messages[0] } }
        Place { id: b; SystemMessageModifier { covered: b; item: sheet.ready && messages[1] } }
        Place { id: c; SystemMessageModifier { covered: c; item: sheet.ready && messages[2] } }
        Place { id: d
            AlertDialog {
                covered: d; value: sheet.ready
                title: "Delete the account?"
                text: "All your data will be removed. This can't be undone."
                actions: [
                    AlertAction { text: "Cancel"; cancels: true },
                    AlertAction { text: "Delete"; destructive: true }
                ]
            }
        }
        Place { id: e
            AlertDialog {
                covered: e; value: sheet.ready
                title: "Merge accounts?"
                text: "This identity belongs to another account."
                actions: [
                    AlertAction { text: "Cancel"; cancels: true },
                    AlertAction { text: "Merge both accounts into this one" }
                ]
            }
        }
        Place { id: g
            Sheet {
                covered: g; value: sheet.ready; title: "Language"
                idealHeight: 300
                GroupedForm {
                    FormSection {
                        ActionRow { text: "English"; mark: "checkmark"; markColor: Theme.accentFill }
                        ActionRow { text: "German"; detail: "Deutsch" }
                        ActionRow { text: "Spanish"; detail: "Español" }
                        ActionRow { text: "Portuguese"; detail: "Português" }
                        ActionRow { text: "French"; detail: "Français" }
                    }
                }
            }
        }
        Place { id: h
            Sheet {
                covered: h; value: sheet.ready; title: "Devices"; minimumWidth: 330
                idealHeight: 260
                GroupedForm { FormSection { FormRow { text: "Laptop"; valueText: "This device" } } }
            }
        }
        Place { id: i; BottomSheet { covered: i; value: sheet.ready; Item { Label { anchors.centerIn: parent; text: "Whatever the service says"; style: Label.Title2 } } } }
    }
}
