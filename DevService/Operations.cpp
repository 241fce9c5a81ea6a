/*
 * Finds the operation for a request's verb and path, gives it the request with its body as a JSON
 * object, and returns its answer. A Refusal or a JsonError that is thrown on the way becomes an
 * error reply here, so operations can simply throw. The readers of Call take their values from the
 * query, the headers or that body.
 */
#include "DevService/Operations.h"

#include <QUrlQuery>

QString Call::query(const char *key) const
{
    // Stays encoded until the pairs are split: a "%26" within a value would otherwise become a "&"
    // and cut it in two.
    const QUrlQuery query(QUrl(request.url).query(QUrl::FullyEncoded));
    return query.queryItemValue(QString::fromLatin1(key), QUrl::FullyDecoded);
}

QString Call::token() const
{
    const auto authorization = request.headers.value("Authorization");
    return authorization.startsWith("Bearer ") ? authorization.sliced(7) : QString();
}

QString Call::deviceId() const
{
    const auto id = text("deviceId");
    return id.isEmpty() ? request.headers.value("X-Device-Id") : id;
}

QDateTime Operations::now()
{
    return QDateTime::fromSecsSinceEpoch(qint64(Clock::shared().now()), Qt::UTC);
}

QString Operations::whole(const QString &path)
{
    return path.startsWith("/api") || path.startsWith("/dev/") ? path : base + path;
}

static QJsonObject bodyOf(const Request &request)
{
    const auto body = request.body.value_or("");
    // Form fields become texts in an object, so that Call::text() reads them as it reads JSON.
    if (request.headers.value("Content-Type") != "application/x-www-form-urlencoded")
        return body.isEmpty() ? QJsonObject() : decode<QJsonObject>(body);
    QJsonObject fields;
    for (const auto &[name, value] : QUrlQuery(body).queryItems(QUrl::FullyDecoded))
        fields[name] = value;
    return fields;
}

TestAnswer Operations::perform(const Request &request) const
{
    const auto path = request.url.section('?', 0, 0);
    const QString verb = request.method == "HEAD" ? "GET" : request.method;
    auto operation = operations_.value(verb + ' ' + path);
    Call call{.request = request};
    if (!operation) {
        operation = operations_.value(verb + ' ' + path.section('/', 0, -2) + "/*");
        call.item = QUrl::fromPercentEncoding(path.section('/', -1).toLatin1());
    }
    try {
        if (!operation)
            throw Refusal(404, "NOT_FOUND", "No such operation");
        // Read only once the operation is known: an unknown path gives 404 even with a malformed
        // body.
        call.body = bodyOf(request);
        return operation(call);
    } catch (const Refusal &refusal) {
        return refuse(refusal);
    } catch (const JsonError &error) {
        return refuse(Refusal(400, "MALFORMED", error.what()));
    }
}
