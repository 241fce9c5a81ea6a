/*
 * Registers tests with GoogleTest at run time, one for each sheet in the resources and one for
 * each page asked for by its type. Each runs a drawing function in a fresh TestWorld, and the
 * drawing ends in look(). Registration only stores the function, and has to happen before the
 * tests are run.
 */
#include "Gallery/Sheets.h"

#include "Gallery/Look.h"
#include "TAVIONE/protection/ProtectionKindStyle.h"
#include "TAVIONE/shell/Interface.h"
#include "TAVIUIKit/forms/RowList.h"
#include "TAVIUIKit/messages/SystemMessage.h"

#include <QQmlContext>

namespace {

QVariantList messages()
{
    const auto message = [](const SystemMessage &message) { return QVariant::fromValue(message); };
    return {message({.kind = SystemMessageKind::Error,
                     .title = "No connection",
                     .message = "The service could not be reached. Check your network and try again.",
                     .primaryLabel = "Try again",
                     .secondaryLabel = "Not now",
                     .showsClose = true}),
            message({.kind = SystemMessageKind::Success,
                     .title = "Account linked",
                     .message = "You can now sign in with Google, too.",
                     .primaryLabel = "Good"}),
            message({.kind = SystemMessageKind::Notice,
                     .title = "Permission is missing",
                     .message = "Without it no connection can be made.",
                     .primaryLabel = "Allow",
                     .showCommunity = true})};
}

QVariantList protectionKinds()
{
    QVariantList kinds;
    for (const auto category : dnsProtectionCategories)
        kinds << QVariant::fromValue(ProtectionKindStyle(category));
    return kinds;
}

QList<RowList::Row> sites()
{
    QList<RowList::Row> rows;
    for (int i = 0; i < 2000; ++i) {
        const QString site = QString("tracker-%1.example.com").arg(i);
        // Row 0 is "Just now", rows 1 to 3 are "In the last hour" and rows 4 to 1999 "Earlier", so
        // the sheet gets sections of very different length.
        rows << RowList::Row{site, site, i < 1 ? "Just now" : i < 4 ? "In the last hour" : "Earlier"};
    }
    return rows;
}

void drawSheet(const QString &name)
{
    // The view's context holds a pointer to this list, so the list is declared first and outlives
    // the view.
    RowList list;
    list.set(sites());
    QQuickView view(&Interface::shared(), nullptr);
    // Set before the source is loaded, so that the sheet finds these names when its bindings are
    // first evaluated.
    view.rootContext()->setContextProperties({{"symbolNames", QDir(":/symbols").entryList()},
                                              {"messages", messages()},
                                              {"protectionKinds", protectionKinds()},
                                              {"sites", QVariant::fromValue(&list)}});
    view.setSource(QUrl("qrc:/sheets/" + name + ".qml"));
    // Without a wished size the window follows the sheet; otherwise the sheet is stretched to the
    // window.
    view.setResizeMode(wishes.size.isEmpty() ? QQuickView::SizeViewToRootObject : QQuickView::SizeRootObjectToView);
    look(view);
}

class State : public testing::Test {
public:
    explicit State(std::function<void()> draw) : draw_(std::move(draw)) {}

private:
    void TestBody() override { draw_(); }

    // Stands from before the drawing until after it, since the object is created only when its
    // test runs.
    TestWorld world_;
    std::function<void()> draw_;
};

void addState(const char *kind, const QString &name, const std::function<void()> &draw)
{
    // The sheet's or page's name is also given as the file of the test, which is where the command
    // line's choice looks for names. The factory captures `draw` by copy, because it is called
    // long after this function has returned.
    testing::RegisterTest(kind, qPrintable(name), nullptr, nullptr, qPrintable(name + ".qml"), 0,
                          [draw] { return new State(draw); });
}

} // namespace

void addSheets()
{
    for (const auto &file : QDir(":/sheets").entryInfoList())
        if (const QString name = file.baseName(); name != "Ground")
            addState("Sheet", name, [name] { drawSheet(name); });
}

void addBarePage(const QString &type)
{
    // The page is built inside the function, and so in the world of its own test rather than at
    // registration.
    addState("Page", type, [type] { look(Page(type)); });
}
