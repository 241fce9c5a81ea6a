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
    case CURLE_SEND_FAIL_REWIND:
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
    loop_->add(transfer_, [this](CURLcode result) { end(result); });
}

Exchange::~Exchange()
{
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
    if (!request_.address.isEmpty() || !parseAddress(url_.host()).isNull()) {
        append(way_, "::" + addresses.first() + ':');
        curl_easy_setopt(transfer_, CURLOPT_CONNECT_TO, way_);
    } else {
        const auto port = QString::number(url_.port(url_.scheme() == "https" ? 443 : 80));
        append(way_, url_.host(QUrl::FullyEncoded) + ':' + port + ':' + addresses.join(','));
        curl_easy_setopt(transfer_, CURLOPT_RESOLVE, way_);
    }
    // Of this, the first address gets a half, so that there is time for others.
    curl_easy_setopt(transfer_, CURLOPT_CONNECTTIMEOUT_MS, long(longestSilence_ / 1ms));
    if (!way.interface.isEmpty())
        curl_easy_setopt(transfer_, CURLOPT_INTERFACE, ("if!" + way.interface).toUtf8().constData());
}

void Exchange::watchSilence(Seconds rest)
{
    silence_ = Clock::shared().after(rest, [this] {
        const auto left = longestSilence_ - (Clock::shared().uptime() - lastSign_);
        if (left > 1ms) {
            watchSilence(left);
        } else {
            loop_->remove(transfer_);
            answer_.fail(URLError(URLError::TimedOut));
        }
    });
}

size_t Exchange::headArrived(char *, size_t, size_t length, void *exchange)
{
    static_cast<Exchange *>(exchange)->noteSign();
    return length;
}

size_t Exchange::bodyArrived(char *bytes, size_t, size_t length, void *exchange)
{
    static_cast<Exchange *>(exchange)->noteSign();
    static_cast<Exchange *>(exchange)->body_.append(bytes, qsizetype(length));
    return length;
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

/// libcurl repeats a request by itself when a kept connection turns out to be dead, without knowing how
/// much of it the server has seen.
int Exchange::rewindBody(void *data, curl_off_t offset, int)
{
    auto *exchange = static_cast<Exchange *>(data);
    if (exchange->request_.method == "POST" || exchange->request_.method == "PATCH")
        return CURL_SEEKFUNC_FAIL;
    exchange->sent_ = offset;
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
    const auto answer = options_.trust ? options_.trust(url_.host(), presented) : TrustAnswer::Default;
    if (answer == TrustAnswer::Cancel)
        refusal_.emplace(URLError::Cancelled);
    else if (answer == TrustAnswer::Default && evaluateTrust(presented, url_.host()).isEmpty())
        refusal_.emplace(trustErrorFor(presented.value(0)), QString(), true);
    return !refusal_;
}

void Exchange::end(CURLcode result)
{
    silence_.stop();
    try {
        if (result != CURLE_OK)
            throw errorFor(result);
        answer_.finish(response());
    } catch (const URLError &error) {
        answer_.fail(error);
    }
}

Response Exchange::response() const
{
    Response response{.url = request_.url, .body = body_};
    long status = 0;
    curl_easy_getinfo(transfer_, CURLINFO_RESPONSE_CODE, &status);
    response.status = int(status);
    for (curl_header *field = nullptr; (field = curl_easy_nextheader(transfer_, CURLH_HEADER, -1, field));)
        // curl leaves the line's end in a value that is empty.
        response.headers.add(QString::fromUtf8(field->name), QString::fromUtf8(field->value).trimmed());
    return response;
}

URLError Exchange::errorFor(CURLcode result) const
{
    if (refusal_)
        return *refusal_;
    const auto code = codeFor(result);
    if (code == URLError::CannotConnectToHost && !Network::shared().path->isSatisfied())
        return URLError(URLError::NotConnectedToInternet);
    return URLError(code, errorText_[0] ? errorText_.data() : curl_easy_strerror(result));
}
