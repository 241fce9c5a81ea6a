#pragma once

#include <QQuickItem>
#include <QQuickWindow>

/// A person at a window: clicks, keys, and eyes for its texts.
///
///     Hands hands(MacWindowManager::shared().show(MacWindowManager::Auth));
///     hands.type("E-mail", "robin@example.org");
///     hands.click("Continue");
///     EXPECT_TRUE(hands.waitFor("We have sent you a code"));
///
/// A `name` is an item's objectName, or the `text` or `title` of one that is shown; of several, a control counts before
/// a label, and the one on top before those below. Where there is none after waiting, the test ends as failed.
class Hands {
public:
    /// Shows the window, and gives it the keyboard.
    explicit Hands(QQuickWindow &window) { turnTo(window); }
    void turnTo(QQuickWindow &window);

    QQuickItem *item(const QString &name) const;
    bool sees(const QString &name) const { return find(name); }
    bool waitFor(const QString &name) const;
    /// All that is written in the window, also what has scrolled out of sight.
    QStringList texts() const;

    /// Scrolls to the item, waits until it stands still, and clicks it.
    void click(const QString &name);
    void click(QPoint place);
    void doubleClick(const QString &name);
    /// The same by a finger, at once where the item is. A drag begins there.
    void tap(const QString &name) { drag(name, {}); }
    void drag(const QString &name, QPoint way);
    /// Leaves the finger where it is for so many milliseconds, or until that means something.
    void rest(const QString &name, std::optional<int> duration = {});
    void press(Qt::Key key, Qt::KeyboardModifiers modifiers = Qt::NoModifier);
    /// Presses the key until it has been repeated a few times.
    void hold(Qt::Key key);
    /// Types into whatever has the keyboard, or into the named field after a click on it.
    void type(const QString &text);
    void type(const QString &name, const QString &text);
    /// Turns the wheel over the item by so many notches, downwards.
    void scroll(const QString &name, int notches);

    /// The objectName of what has the keyboard or of the nearest named item around it; without one, its text.
    QString focus() const;
    /// What Tab reaches from here, in order, until it comes round.
    QStringList tabRound();
    /// Presses Tab until the item has the keyboard.
    void tabTo(const QString &name);

protected:
    Hands() = default;

private:
    QQuickWindow &window() const;
    QQuickItem *find(const QString &name) const;
    QPoint reach(const QString &name) const;

    QPointer<QQuickWindow> window_;
};
