import QtQuick
import QtQuick.Layouts
import TAVIUIKit

Ground {
    id: sheet
    width: 900

    readonly property var tabs: [
        { value: "general", text: "General", symbol: "gear" },
        { value: "protection", text: "Protection", symbol: "checkmark.shield.fill" },
        { value: "statistics", text: "Statistics", symbol: "chart.line.uptrend.xyaxis" },
        { value: "bypass", text: "Bypass", symbol: "arrow.triangle.branch" },
        { value: "profiles", text: "Configurations", symbol: "list.bullet.rectangle" },
        { value: "server", text: "Location", symbol: "globe" },
        { value: "account", text: "Account", symbol: "person.circle" },
        { value: "merge", text: "Linked accounts", symbol: "person.2.badge.key.fill" },
        { value: "chat", text: "Assistant", symbol: "bubble.left.and.bubble.right" },
        { value: "about", text: "About", symbol: "info.circle" }
    ]

    Column {
        Layout.fillWidth: true
        spacing: 20

        TabBar { width: parent.width; options: sheet.tabs; value: "protection" }
        TabBar { width: 620; options: sheet.tabs; value: "merge" }
        Rectangle {
            width: parent.width; height: 56
            color: Theme.cardBackground
            radius: 12
            PageHeader { width: parent.width; title: "Blocked sites"; canGoBack: true; closable: true
                HeaderButton { text: "Clear"; symbol: "trash"; destructive: true }
            }
        }
        Row {
            spacing: 16
            Pager {
                width: 340
                model: 3
                delegate: Card {
                    required property int index
                    width: PathView.view.width
                    height: 112
                    Label { text: "Card " + (index + 1); style: Label.Title3 }
                }
            }
            PageSlider {
                width: 60; height: 120
                page: "page"
                Label { property string page; text: page }
            }
            PageDots { count: 7; value: 2; tint: Theme.successAccent; currentSize: 9 }
            PageStack {
                width: 306; height: 130
                first: Card { Label { text: "First page" } }
                path: ["second"]
                pages: ({ second: second })
                Component { id: second; Card { Label { text: "Second page" } } }
            }
        }
    }
}
