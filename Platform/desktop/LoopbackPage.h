#pragma once

#include <QTcpServer>

class QUrlQuery;

/// A page on this machine for the browser of our own user. Every user of the computer can read what a program is
/// started with. So a link that signs somebody in stands behind an address here, which is worth nothing to anybody
/// else.
class LoopbackPage {
public:
    LoopbackPage();

    /// "http://127.0.0.1:PORT/", or nothing when there is no port.
    QString url() const;
    /// An address that leads on to the link. The browser may ask more than once, and late.
    QString leadingTo(const QString &link);

    /// Takes what the browser brings back to url(), and answers a text to show, or nothing when it isn't what was
    /// waited for: any page that the person reads may send the browser here.
    std::function<std::optional<QString>(const QUrlQuery &)> onReturn;

private:
    void receive();
    void answer(QTcpSocket &socket) const;

    QTcpServer server_;
    /// By their paths here.
    QHash<QString, QByteArray> links_;
};
