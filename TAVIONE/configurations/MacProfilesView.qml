import QtQuick
import QtQuick.Layouts
import TAVIONE
import TAVIUIKit

/// The tab of the configurations that the person can connect with.
GroupedForm {
    id: view

    readonly property bool onScreen: Motion.onScreen
    /// The `id` and `name` of the one that the person is asked about.
    property var doomed

    onOnScreenChanged: viewModel.setOnScreen(onScreen)

    component Configurations: FormSection {
        id: section

        /// Shows those that can be connected with, or the others.
        required property bool choosable

        Repeater {
            model: viewModel.rows
            FormRow {
                id: row
                required property profileRow modelData

                visible: modelData.canBeChosen === section.choosable
                text: modelData.name
                detail: modelData.detail
                valueText: modelData.latency
                symbol: modelData.isDeletable ? "link" : "lock.shield"
                badges: Badge { visible: row.modelData.isChosen; text: localized("configs_in_use"); tint: Theme.successAccent }
                pressable: section.choosable
                checkable: pressable
                checked: modelData.isChosen
                onClicked: viewModel.choose(modelData.id)

                IconButton {
                    visible: row.modelData.canMeasure
                    busy: viewModel.isMeasuring
                    text: localized("configs_measure")
                    help: text
                    symbol: "speedometer"
                    color: Theme.accentFill
                    onClicked: viewModel.measure()
                }
                IconButton {
                    visible: row.modelData.isDeletable
                    text: localized("a11y_delete_named", row.text)
                    symbol: "trash"
                    destructive: true
                    onClicked: view.doomed = { id: row.modelData.id, name: row.text }
                }
            }
        }
    }

    MacProfilesModel { id: viewModel }

    Item {
        width: parent.width
        height: fallback.height + 24
        visible: viewModel.isEmpty

        ConfigsFallbackView {
            id: fallback
            y: 16
            width: parent.width
            visible: !viewModel.isLoading
            errorMessage: viewModel.errorMessage
            onRetried: viewModel.reload()
        }
        Spinner {
            objectName: "loading"
            anchors.centerIn: parent
            running: viewModel.isLoading
            size: 24
        }
    }
    Configurations {
        visible: !viewModel.isEmpty
        header: localized("configs_header")
        footer: viewModel.offersChoice ? localized("configs_choose_footer") : ""
        choosable: true
    }
    Configurations { visible: viewModel.hasPasted; choosable: false }
    FormSection {
        visible: !viewModel.isEmpty && viewModel.trafficInAll
        header: localized("configs_traffic_header")

        FormRow { text: localized("configs_traffic_today"); valueText: viewModel.trafficToday }
        FormRow { text: localized("configs_traffic_in_all"); valueText: viewModel.trafficInAll }
    }
    FormSection {
        header: localized("configs_import_header")
        footer: localized("configs_import_footer")

        Item {
            width: parent.width
            height: lines.height + 24

            GridLayout {
                id: lines
                anchors { left: parent.left; right: parent.right; margins: 14; verticalCenter: parent.verticalCenter }
                columns: 2
                columnSpacing: 10
                rowSpacing: 8

                InputField {
                    objectName: "pasted"
                    Layout.fillWidth: true
                    implicitHeight: 32
                    kind: InputField.Address
                    filter: text => text // a password may hold any character
                    title: localized("configs_import_placeholder")
                    invalid: viewModel.importError
                    value: viewModel.pasted
                    onEdited: value => viewModel.pasted = value
                    onAccepted: viewModel.importPasted()
                }
                ActionButton {
                    enabled: viewModel.canImport
                    busy: viewModel.isImporting
                    text: localized("configs_import")
                    onClicked: viewModel.importPasted()
                }
                Label {
                    Layout.columnSpan: 2
                    Layout.fillWidth: true
                    visible: text
                    text: viewModel.importError
                    style: Label.Caption
                    color: Theme.errorText
                    Accessible.role: Accessible.Notification
                }
            }
        }
    }
    AlertDialog {
        id: question
        value: view.doomed
        title: localized("configs_delete_question", shown?.name ?? "")
        text: localized("configs_delete_message")
        actions: [
            AlertAction { text: localized("cancel"); cancels: true },
            AlertAction { text: localized("delete"); destructive: true; onTriggered: viewModel.remove(question.shown.id) }
        ]
        onDismissed: view.doomed = undefined
    }
}
