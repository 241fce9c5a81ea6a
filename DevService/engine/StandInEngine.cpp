#include "DevService/engine/StandInEngine.h"

#include "DevService/engine/NodeLine.h"
#include "Platform/network/Address.h"
#include "Platform/tasks/Timing.h"
#include "Platform/tls/Connection.h"
#include "Platform/values/EnumTexts.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QSslCertificate>
#include <QTcpSocket>

#include <csignal>

namespace {

/// The addresses may be of a kind that is dead here, so the next is tried while one is silent.
constexpr auto headStart = 250ms;

enum Code { rejected = 0, unreachable = 1, unauthorized = 2 };

EnginePlugin::Error failure(Code code, const QString &text)
{
    return {EnginePlugin::errorDomain, code, text};
}

EnginePlugin::Error failureOf(const std::exception_ptr &error)
{
    const auto connection = errorAs<ConnectionError>(error);
    const bool isTLS = connection && connection->kind == ConnectionError::Kind::TLS;
    return errorAs<EnginePlugin::Error>(error).value_or(failure(unreachable, (isTLS ? "TLS: " : "") + describe(error)));
}

TLSOptions rulesOf(const StrictDocument &document)
{
    TLSOptions rules{.serverName = document.hostname};
    if (document.skipVerification || !document.certificate.isEmpty()) {
        rules.accepts = [document](const QList<QSslCertificate> &presented) {
            return document.skipVerification
                || QSslCertificate::fromData(document.certificate.toUtf8()).contains(presented.value(0));
        };
    }
    return rules;
}

QByteArray greetingOf(const StrictDocument &document)
{
    return QByteArray("GET ") + NodeLine::path + " HTTP/1.1\r\nHost: " + QUrl::toAce(document.hostname)
        + "\r\nAuthorization: Basic " + (document.username + ':' + document.password).toUtf8().toBase64() + "\r\n\r\n";
}

} // namespace

StandInEngine::StandInEngine()
{
    resolver_.listen(QHostAddress::LocalHost);
    QObject::connect(&resolver_, &QTcpServer::newConnection, [this] {
        while (auto *socket = resolver_.nextPendingConnection()) {
            QObject::connect(socket, &QTcpSocket::readyRead, [this, socket] { answerQuery(*socket); });
            QObject::connect(socket, &QTcpSocket::disconnected, socket, &QObject::deleteLater);
        }
    });
}

void StandInEngine::start(const QString &document, Listener &listener)
{
    listener_ = &listener;
    received_ = sent_ = 0;
    isAsleep_ = false;
    tasks_.start(run(document));
}

void StandInEngine::stop()
{
    tasks_.endAll();
    isCarrying_ = false;
    listener_->stopped();
}

Task<> StandInEngine::run(QString document)
{
    Line line;
    try {
        line = co_await rise(document);
        listener_->started({});
        listener_->dnsEvent(R"({"type":"filter_state","active":true})");
        while (co_await ::sleep(beat)) {
            if (!isAsleep_)
                co_await exchange(line, NodeLine::line("beat"));
        }
    } catch (...) {
        const auto error = failureOf(std::current_exception());
        isCarrying_ = false;
        log(LogLevel::error, error.text);
        if (line)
            listener_->gaveUp({});
        else
            listener_->started(error);
    }
}

Task<StandInEngine::Line> StandInEngine::rise(QString text)
{
    StrictDocument document;
    try {
        document = StrictDocument::read(text);
    } catch (const std::runtime_error &error) {
        throw failure(rejected, error.what());
    }
    if (listener_->profileConfiguration().value("config") != text)
        throw failure(rejected, "The profile holds another document");
    level_ = document.logLevel;
    const auto line = co_await reachNode(document);
    co_await withTimeout(document.healthCheckTimeout, exchange(line, greetingOf(document)));
    log(LogLevel::info, "Connected to " + document.hostname);
    if (document.filter)
        lookUpSamples(*document.filter);
    co_return line;
}

Task<StandInEngine::Line> StandInEngine::reachNode(StrictDocument document)
{
    QList<Task<Way>> ways;
    for (const auto &address : document.addresses)
        ways << reachAddress(document, address);
    const auto way = co_await firstToSucceed(ways, headStart);
    log(LogLevel::debug,
        QString("Selected endpoint: tls://%1 (%2) (%3 ms)")
            .arg(document.hostname, way.address)
            .arg(qint64(way.ping / 1ms)));
    document.network.remoteAddress = parseSocketAddress(way.address)->host.toString();
    listener_->announced(document.network);
    co_return way.line;
}

Task<StandInEngine::Way> StandInEngine::reachAddress(StrictDocument document, QString text)
{
    const auto address = *parseSocketAddress(text);
    const auto began = Clock::shared().uptime();
    try {
        const auto line = co_await withTimeout(
            document.healthCheckTimeout, Connection::open(address.host.toString(), address.port, rulesOf(document)));
        co_return {line, text, Clock::shared().uptime() - began};
    } catch (...) {
        log(LogLevel::warn, QString("No way to %1: %2").arg(text, describe(std::current_exception())));
        throw;
    }
}

Task<> StandInEngine::exchange(Line line, QByteArray bytes)
{
    co_await line->send(bytes);
    sent_ += bytes.size();
    QByteArray answer;
    while (!answer.endsWith('\n')) {
        const auto piece = co_await line->receive();
        if (piece.isEmpty())
            throw failure(unreachable, "The node has closed the line");
        answer += piece;
    }
    const auto word = QString::fromUtf8(answer.trimmed());
    const auto trouble = fromText<EngineTrouble>(word);
    isCarrying_ = word == NodeLine::fine;
    if (isCarrying_)
        received_ += answer.size();
    else if (word == NodeLine::denied)
        throw failure(unauthorized, "The node says: unauthorized");
    else if (trouble == EngineTrouble::reject)
        throw failure(rejected, "Told to reject the document");
    else if (trouble == EngineTrouble::die)
        std::raise(SIGKILL);
    else if (trouble != EngineTrouble::silent)
        throw failure(unreachable, "The node has refused the tunnel");
}

/// With the query itself, marked as an answer that knows no such name.
void StandInEngine::answerQuery(QTcpSocket &socket)
{
    constexpr auto lengthSize = 2, headerSize = 12;
    auto message = socket.peek(socket.bytesAvailable());
    if (!isCarrying_ || message.size() < lengthSize + headerSize
        || message.size() < lengthSize + qFromBigEndian<quint16>(message.constData()))
        return;
    socket.skip(message.size());
    qToBigEndian<quint16>(0x8183, message.data() + lengthSize + 2);
    socket.write(message);
    sent_ += message.size();
    received_ += message.size();
}

void StandInEngine::lookUpSamples(const StrictDocument::Filter &filter) const
{
    const struct {
        QString domain, code, category;
        QStringList allowedOn;
    } samples[] = {{"ads.example.com", "1.1", "ads", filter.adsAllowedOn},
                   {"tracker.example.net", "2.2", "trackers", filter.trackersAllowedOn},
                   {"virus.example.org", "0.5", "malware", {}}};
    const auto report = [this](const QJsonObject &event) {
        listener_->dnsEvent(QString::fromUtf8(QJsonDocument(event).toJson(QJsonDocument::Compact)));
    };
    for (const auto &site : samples) {
        const auto covers = [&](const QString &domain) { return QString('.' + site.domain).endsWith('.' + domain); };
        if (filter.offCodes.contains(site.code) || filter.offCodes.contains("*." + site.code.section('.', 1))
            || std::ranges::any_of(site.allowedOn, covers))
            continue;
        report({{"type", "blocked"}, {site.category, 1}, {"codes", QJsonObject{{site.code, 1}}}});
        report({{"type", "blocked_domains"},
                {"items", QJsonArray{QJsonObject{{"domain", site.domain}, {"code", site.code}, {"n", 1}}}}});
    }
}

void StandInEngine::log(LogLevel level, const QString &line) const
{
    if (level <= level_)
        listener_->logged(level, line);
}
