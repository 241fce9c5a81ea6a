import QtQuick
import QtQuick.Layouts
import TAVIUIKit

Ground {
    id: sheet
    width: 900

    readonly property var tabs: [
        { id: "general", title: "General", symbol: "gear" },
        { id: "protection", title: "Protection", symbol: "checkmark.shield.fill" },
        { id: "statistics", title: "Statistics", symbol: "chart.line.uptrend.xyaxis" },
        { id: "bypass", title: "Bypass", symbol: "arrow.triangle.branch" },
        { id: "profiles", title: "Configurations", symbol: "list.bullet.rectangle" },
        { id: "server", title: "Location", symbol: "globe" },
        { id: "account", title: "Account", symbol: "person.circle" },
        { id: "merge", title: "Linked accounts", symbol: "person.2.badge.key.fill" },
        { id: "chat", title: "Assistant", symbol: "bubble.left.and.bubble.right" },
        { id: "about", title: "About", symbol: "info.circle" }
    ]

    Column {
        Layout.fillWidth: true
        spacing: 20

        TabBar { width: parent.width; tabs: sheet.tabs; current: "protection" }
        TabBar { width: 620; tabs: sheet.tabs; current: "merge" }
        Rectangle {
            width: parent.width; height: 56
            color: Theme.cardBackground
            radius: 12
            PageHeader { width: parent.width; title: "Blocked sites"; canGoBack: true
                IconButton { text: "Clear"; symbol: "trash"; color: Theme.errorAccent; fill: Qt.alpha(Theme.primaryText, 0.08) }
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
            PageDots { count: 7; current: 2; tint: Theme.successAccent; currentSize: 9 }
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
