#include "TAVIUIKit/messages/MacFeedbackCenter.h"

#include "Platform/world/World.h"

MacFeedbackCenter &MacFeedbackCenter::shared()
{
    return World::shared<MacFeedbackCenter>();
}

void MacFeedbackCenter::show(SystemMessage message, const QString &key, Handler onDismiss)
{
    if (!key.isEmpty() && std::ranges::find(waiting_, key, &Entry::key) != waiting_.end())
        return;
    waiting_.push_back({std::move(message), key, std::move(onDismiss)});
    if (waiting_.size() == 1)
        Q_EMIT changed();
}

void MacFeedbackCenter::withdraw(const QString &key)
{
    const auto entry = std::ranges::find(waiting_, key, &Entry::key);
    if (key.isEmpty() || entry == waiting_.end())
        return;
    const bool shown = entry == waiting_.begin();
    waiting_.erase(entry);
    if (shown)
        Q_EMIT changed();
}

void MacFeedbackCenter::dismissCurrent()
{
    if (waiting_.empty())
        return;
    const auto closed = std::move(waiting_.front());
    waiting_.erase(waiting_.begin());
    Q_EMIT changed();
    if (closed.onDismiss)
        closed.onDismiss();
}

void MacFeedbackCenter::close(const QUuid &id)
{
    if (current() && current()->id == id)
        dismissCurrent();
}
