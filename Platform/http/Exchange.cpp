#include "Platform/http/Exchange.h"

#include "Platform/network/Address.h"
#include "Platform/trust/OpenSSL.h"
#include "Platform/trust/Trust.h"

#include <openssl/ssl.h>

namespace {

void append(curl_slist *&list, const QString &line)
{
    list = curl_slist_append(list, line.toUtf8().constData());
}

QString bracketed(const QHostAddress &address)
{
    const auto text = address.toString();
    return address.protocol() == QAbstractSocket::IPv6Protocol ? '[' + text + ']' : text;
}

URLError::Code trustErrorFor(const QSslCertificate &certificate)
{
    const auto now = QDateTime::fromMSecsSinceEpoch(qint64(Clock::shared().now() * 1000));
    return certificate.expiryDate() < now   ? URLError::ServerCertificateHasBadDate
        : certificate.effectiveDate() > now ? URLError::ServerCertificateNotYetValid
                                            : URLError::ServerCertificateUntrusted;
}

URLError::Code codeFor(CURLcode result)
{
    switch (result) {
    case CURLE_OPERATION_TIMEDOUT:
        return URLError::TimedOut;
    case CURLE_COULDNT_RESOLVE_HOST:
        return URLError::CannotFindHost;
    case CURLE_COULDNT_CONNECT:
    case CURLE_INTERFACE_FAILED:
        return URLError::CannotConnectToHost;
    case CURLE_SSL_CONNECT_ERROR:
        return URLError::SecureConnectionFailed;
    case CURLE_PARTIAL_FILE:
    case CURLE_GOT_NOTHING:
    case CURLE_SEND_ERROR:
    case CURLE_RECV_ERROR:
    case CURLE_ABORTED_BY_CALLBACK:
    case CURLE_HTTP2:
    case CURLE_HTTP2_STREAM:
        return URLError::NetworkConnectionLost;
    case CURLE_WEIRD_SERVER_REPLY:
    case CURLE_UNSUPPORTED_PROTOCOL:
        return URLError::BadServerResponse;
    case CURLE_BAD_CONTENT_ENCODING:
        return URLError::CannotParseResponse;
    default:
        return URLError::Other;
    }
}

/// The fields of the last answer among the lines, without its trailers.
Headers fieldsOf(const QByteArrayList &lines)
{
    QList<Headers::Field> fields;
    bool isOver = true;
    for (const auto &line : lines) {
        const auto text = QString::fromUtf8(line.trimmed());
        if (isOver && line.startsWith("HTTP/")) {
            fields.clear();
            isOver = false;
        } else if (isOver || text.isEmpty()) {
            isOver = true;
        } else if (!fields.isEmpty() && (line.startsWith(' ') || line.startsWith('\t'))) {
            fields.last().value += ' ' + text;
        } else if (const auto colon = text.indexOf(':'); colon > 0) {
            fields << Headers::Field{text.left(colon), text.sliced(colon + 1).trimmed()};
        }
    }
    Headers headers;
    for (const auto &[name, value] : fields)
        headers.add(name, value);
    return headers;
}

} // namespace

Exchange::Exchange(std::shared_ptr<CurlLoop> loop, const SessionOptions &options, Request request, const Way &way)
    : loop_(std::move(loop)),
      options_(options),
      request_(std::move(request)),
      url_(request_.url),
      longestSilence_(std::min(options.idleLimit, request_.timeLimit))
{
    curl_easy_setopt(transfer_, CURLOPT_ERRORBUFFER, errorText_.data());
    describeRequest();
    describeSecurity();
    describeWay(way);
    noteSign();
    watchSilence(longestSilence_);
    if (way.interface.isEmpty())
        watchWay();
    loop_->add(transfer_, [this](CURLcode result) { end(result); });
}

Exchange::~Exchange()
{
    loop_->isInDoubt |= !isAnswered_;
    loop_->remove(transfer_);
    curl_easy_cleanup(transfer_);
    curl_slist_free_all(headers_);
    curl_slist_free_all(way_);
}

QString Exchange::redirect() const
{
    const char *url = nullptr;
    curl_easy_getinfo(transfer_, CURLINFO_REDIRECT_URL, &url);
    return QString::fromUtf8(url);
}

void Exchange::describeRequest()
{
    curl_easy_setopt(transfer_, CURLOPT_URL, request_.url.toUtf8().constData());
    curl_easy_setopt(transfer_, CURLOPT_PATH_AS_IS, 1L);
    curl_easy_setopt(transfer_, CURLOPT_PROTOCOLS_STR, "http,https");
    curl_easy_setopt(transfer_, CURLOPT_PROXY, "");
    curl_easy_setopt(transfer_, CURLOPT_ACCEPT_ENCODING, "gzip, deflate, br");
    curl_easy_setopt(transfer_, CURLOPT_PREREQFUNCTION, maySend);
    curl_easy_setopt(transfer_, CURLOPT_PREREQDATA, this);
    // libcurl 7.88 takes a kept connection for alive that the server has closed with TLS's farewell, and this request
    // may not be sent again. No usual server closes one that has been idle for less than two seconds.
    if (!isIdempotent(request_.method))
        curl_easy_setopt(transfer_, CURLOPT_MAXAGE_CONN, 1L);
    curl_easy_setopt(transfer_, CURLOPT_HEADERFUNCTION, headArrived);
    curl_easy_setopt(transfer_, CURLOPT_HEADERDATA, this);
    curl_easy_setopt(transfer_, CURLOPT_WRITEFUNCTION, bodyArrived);
    curl_easy_setopt(transfer_, CURLOPT_WRITEDATA, this);

    if (request_.method == "HEAD") {
        curl_easy_setopt(transfer_, CURLOPT_NOBODY, 1L);
    } else if (request_.body || request_.method == "POST") {
        curl_easy_setopt(transfer_, CURLOPT_POST, 1L);
        curl_easy_setopt(transfer_, CURLOPT_POSTFIELDSIZE_LARGE, curl_off_t(request_.body.value_or("").size()));
        curl_easy_setopt(transfer_, CURLOPT_READFUNCTION, giveBody);
        curl_easy_setopt(transfer_, CURLOPT_READDATA, this);
        curl_easy_setopt(transfer_, CURLOPT_SEEKFUNCTION, rewindBody);
        curl_easy_setopt(transfer_, CURLOPT_SEEKDATA, this);
    }
    if (!QStringList{"GET", "HEAD", "POST"}.contains(request_.method))
        curl_easy_setopt(transfer_, CURLOPT_CUSTOMREQUEST, request_.method.toUtf8().constData());

    for (const auto &[name, value] : request_.headers)
        append(headers_, value.trimmed().isEmpty() ? name + ';' : name + ": " + value);
    if (request_.cachePolicy.value_or(options_.cachePolicy) == CachePolicy::IgnoreAll)
        append(headers_, "Cache-Control: no-cache");
    // A field without a value keeps libcurl from adding its own.
    if (request_.headers.value("Content-Type").isNull())
        append(headers_, "Content-Type:");
    append(headers_, "Expect:");
    curl_easy_setopt(transfer_, CURLOPT_HTTPHEADER, headers_);
}

/// Our own evaluation takes the place of libcurl's, which would read all roots again for each connection,
/// and would not be asked when a TLS session is resumed.
void Exchange::describeSecurity()
{
    curl_easy_setopt(transfer_, CURLOPT_CAINFO, nullptr);
    curl_easy_setopt(transfer_, CURLOPT_CAPATH, nullptr);
    curl_easy_setopt(transfer_, CURLOPT_SSL_VERIFYHOST, 0L);
    curl_easy_setopt(transfer_, CURLOPT_SSL_SESSIONID_CACHE, 0L);
    curl_easy_setopt(transfer_, CURLOPT_SSL_CTX_FUNCTION, prepareTLS);
    curl_easy_setopt(transfer_, CURLOPT_SSL_CTX_DATA, this);
    const long highest = options_.highestTLS == TLSVersion::v12 ? CURL_SSLVERSION_MAX_TLSv1_2 : 0;
    curl_easy_setopt(transfer_, CURLOPT_SSLVERSION, CURL_SSLVERSION_TLSv1_2 | highest);
}

void Exchange::describeWay(const Way &way)
{
    QStringList addresses;
    for (const auto &address : way.addresses)
        addresses << bracketed(address);
    if (!request_.address.isEmpty() || !parseAddress(url_.host(QUrl::FullyEncoded)).isNull()) {
        append(way_, "::" + addresses.first() + ':');
        curl_easy_setopt(transfer_, CURLOPT_CONNECT_TO, way_);
    } else {
        const auto port = QString::number(url_.port(url_.scheme() == "https" ? 443 : 80));
        append(way_, url_.host(QUrl::FullyEncoded) + ':' + port + ':' + addresses.join(','));
        curl_easy_setopt(transfer_, CURLOPT_RESOLVE, way_);
    }
    // The first address of a family gets half of this limit, so that there is time for others.
    const auto ipv4 = std::ranges::count(way.addresses, QAbstractSocket::IPv4Protocol, &QHostAddress::protocol);
    const bool hasReserve = ipv4 > 1 || way.addresses.size() - ipv4 > 1;
    const auto limit = hasReserve ? std::min<Seconds>(longestSilence_, 10s) : longestSilence_;
    curl_easy_setopt(transfer_, CURLOPT_CONNECTTIMEOUT_MS, long(limit / 1ms));
    if (!way.interface.isEmpty())
        curl_easy_setopt(transfer_, CURLOPT_INTERFACE, ("if!" + way.interface).toUtf8().constData());
}

void Exchange::watchSilence(Seconds rest)
{
    silence_ = Clock::shared().after(rest, [this] {
        const auto left = longestSilence_ - (Clock::shared().uptime() - lastSign_);
        if (left > 1ms)
            watchSilence(left);
        else
            giveUp(URLError::TimedOut);
    });
}

/// When a tunnel comes or goes, nothing more arrives for the address that packets left from before.
void Exchange::watchWay()
{
    const auto moved = [this](const QList<QHostAddress> &sources) {
        const char *own = nullptr;
        curl_easy_getinfo(transfer_, CURLINFO_LOCAL_IP, &own);
        if (const auto source = parseAddress(QString::fromLatin1(own)); source.isNull() || !sources.contains(source))
            giveUp(URLError::NetworkConnectionLost);
    };
    using Sources = decltype(Network::sources);
    moved_ = Network::shared().sources.observe(moved, Sources::SkipFirst | Sources::SkipRepeats);
}

void Exchange::giveUp(URLError::Code code)
{
    loop_->remove(transfer_);
    answer_.fail(URLError(code));
}

/// libcurl repeats a request by itself when a kept connection turns out to be dead, without knowing how
/// much of it the server has seen.
int Exchange::maySend(void *data, char *, char *, int, int)
{
    auto *exchange = static_cast<Exchange *>(data);
    const bool isRepeat = std::exchange(exchange->hasGoneOut_, true);
    return isRepeat && !isIdempotent(exchange->request_.method) ? CURL_PREREQFUNC_ABORT : CURL_PREREQFUNC_OK;
}

size_t Exchange::headArrived(char *bytes, size_t, size_t length, void *data)
{
    constexpr qsizetype mostLines = 256;
    constexpr size_t largestHead = 256 << 10;
    auto *exchange = static_cast<Exchange *>(data);
    exchange->noteSign();
    exchange->headSize_ += length;
    if (exchange->head_.size() >= mostLines || exchange->headSize_ > largestHead)
        return exchange->refuseAsTooLarge();
    exchange->head_ << QByteArray(bytes, qsizetype(length));
    return length;
}

size_t Exchange::bodyArrived(char *bytes, size_t, size_t length, void *data)
{
    auto *exchange = static_cast<Exchange *>(data);
    exchange->noteSign();
    const auto room = exchange->options_.largestReply - exchange->body_.size();
    exchange->body_.append(bytes, std::min(room, qsizetype(length)));
    if (qsizetype(length) <= room)
        return length;
    exchange->isCut_ = exchange->cutsLargeReply;
    return exchange->refuseAsTooLarge();
}

size_t Exchange::refuseAsTooLarge()
{
    refusal_.emplace(URLError::BadServerResponse, "The response is too large.");
    return CURL_WRITEFUNC_ERROR;
}

size_t Exchange::giveBody(char *buffer, size_t, size_t length, void *data)
{
    auto *exchange = static_cast<Exchange *>(data);
    const auto part = exchange->request_.body.value_or(QByteArray()).mid(exchange->sent_, qsizetype(length));
    std::ranges::copy(part, buffer);
    exchange->sent_ += part.size();
    exchange->noteSign();
    return size_t(part.size());
}

int Exchange::rewindBody(void *exchange, curl_off_t offset, int)
{
    static_cast<Exchange *>(exchange)->sent_ = offset;
    return CURL_SEEKFUNC_OK;
}

CURLcode Exchange::prepareTLS(CURL *, void *context, void *exchange)
{
    SSL_CTX_set_cert_verify_callback(static_cast<SSL_CTX *>(context), judgeServer, exchange);
    // The connection may outlive the exchange, and the server is judged no second time.
    SSL_CTX_set_options(static_cast<SSL_CTX *>(context), SSL_OP_NO_RENEGOTIATION);
    return CURLE_OK;
}

int Exchange::judgeServer(X509_STORE_CTX *store, void *exchange)
{
    const bool trusted =
        static_cast<Exchange *>(exchange)->trusts(toCertificates(X509_STORE_CTX_get0_untrusted(store)));
    X509_STORE_CTX_set_error(store, trusted ? X509_V_OK : X509_V_ERR_APPLICATION_VERIFICATION);
    return trusted;
}

bool Exchange::trusts(const QList<QSslCertificate> &presented)
{
    const auto host = hostOf(request_.url);
    const auto answer = options_.trust ? options_.trust(host, presented) : TrustAnswer::Default;
    if (answer == TrustAnswer::Cancel)
        refusal_.emplace(URLError::Cancelled, "The server was refused.", true);
    else if (answer == TrustAnswer::Default && evaluateTrust(presented, host).isEmpty())
        refusal_.emplace(trustErrorFor(presented.value(0)), QString(), true);
    return !refusal_;
}

void Exchange::end(CURLcode result)
{
    // A server that reloads may close an HTTP/2 connection under a request that it hasn't answered.
    const bool isCutOff = head_.isEmpty() && (result == CURLE_HTTP2 || result == CURLE_PARTIAL_FILE);
    if (isCutOff && isIdempotent(request_.method) && !std::exchange(isRepeated_, true)) {
        sent_ = 0;
        // The other kept connections may have met the same end.
        curl_easy_setopt(transfer_, CURLOPT_FRESH_CONNECT, 1L);
        return loop_->add(transfer_, [this](CURLcode result) { end(result); });
    }
    silence_.stop();
    try {
        if (result != CURLE_OK && !isCut_)
            throw errorFor(result);
        answer_.finish(response());
        isAnswered_ = true;
    } catch (const URLError &error) {
        answer_.fail(error);
    }
}

Response Exchange::response() const
{
    Response response{.url = request_.url, .headers = fieldsOf(head_), .body = body_};
    long status = 0;
    curl_easy_getinfo(transfer_, CURLINFO_RESPONSE_CODE, &status);
    response.status = int(status);
    return response;
}

URLError Exchange::errorFor(CURLcode result) const
{
    if (refusal_)
        return *refusal_;
    auto code = codeFor(result);
    // It was a repeat that found no server: the request itself may have reached one.
    if (hasGoneOut_ && (code == URLError::CannotConnectToHost || code == URLError::SecureConnectionFailed))
        code = URLError::NetworkConnectionLost;
    if (code == URLError::CannotConnectToHost && !Network::shared().path->isSatisfied())
        return URLError(URLError::NotConnectedToInternet);
    return URLError(code, errorText_[0] ? errorText_.data() : curl_easy_strerror(result));
}
