#pragma once

/// Events that the tunnel, which reports nothing itself, leaves in the shared defaults. The application takes
/// them from there and reports them.
struct PendingEvent {
    QString key;
    QString reason;
    QString result;
    QString detail;
    QMap<QString, QString> context;
};

/// Only the newest fifty are kept.
void queueClientEvent(const PendingEvent &event);

/// Hands all waiting records over, the oldest first, and forgets them once `keep` has returned. A record has "key" and
/// "at" (seconds since 1970) and, where they are known, "reason", "result", "detail" and "ctx", the context as JSON.
void takePendingClientEvents(const std::function<void(const QList<QMap<QString, QString>> &)> &keep);
