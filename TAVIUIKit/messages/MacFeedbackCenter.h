#pragma once

#include "TAVIUIKit/UIKit.h"
#include "TAVIUIKit/messages/SystemMessage.h"

/// The messages of the whole application, one at a time, in every window that has a `MacFeedbackModifier`.
class MacFeedbackCenter : public QObject {
    Q_OBJECT
    Q_PROPERTY(QVariant current READ currentForMarkup NOTIFY changed)

public:
    static MacFeedbackCenter &shared();

    using Handler = std::function<void()>;

    /// Shows the message now, or when those before it are gone. A message whose key is still waiting or shown is
    /// dropped. `onDismiss` runs once the person has closed it.
    void show(SystemMessage message, const QString &key = {}, Handler onDismiss = {});
    /// Takes a message back, shown or not, without running its handler.
    void withdraw(const QString &key);
    /// Closes the message that is shown, and runs its handler.
    void dismissCurrent();
    /// Dismisses the message with this id, if it is still the one shown.
    Q_INVOKABLE void close(const QUuid &id);

    const SystemMessage *current() const { return waiting_.empty() ? nullptr : &waiting_.front().message; }

Q_SIGNALS:
    void changed();

private:
    struct Entry {
        SystemMessage message;
        QString key;
        Handler onDismiss;
    };
    QVariant currentForMarkup() const { return current() ? QVariant::fromValue(*current()) : QVariant(); }

    /// The messages in their order; the first is the one shown.
    std::vector<Entry> waiting_;
};

struct MacFeedbackCenterInMarkup {
    Q_GADGET
    QML_FOREIGN(MacFeedbackCenter)
    QML_NAMED_ELEMENT(MacFeedbackCenter)
    QML_SINGLETON

public:
    static MacFeedbackCenter *create(QQmlEngine *, QJSEngine *) { return sharedWithMarkup<MacFeedbackCenter>(); }
};
