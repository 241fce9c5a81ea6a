#pragma once

#include "Platform/http/CurlLoop.h"
#include "Platform/http/Session.h"
#include "Platform/tasks/Promise.h"

#include <openssl/x509.h>

/// Where to find the server of a request: the addresses of its host, and the interface to take, if any.
struct Way {
    QList<QHostAddress> addresses;
    QString interface;
};

/// One request on its way, and the answer as it arrives. Redirects are answers here. The transfer ends
/// with the exchange.
class Exchange {
public:
    Exchange(std::shared_ptr<CurlLoop> loop, const SessionOptions &options, Request request, const Way &way);
    Exchange(const Exchange &) = delete;
    ~Exchange();

    const Promise<Response> &answer() const { return answer_; }
    /// Where the answer sends the request on to, if it does.
    QString redirect() const;

    /// A body that grows beyond the largest reply ends there, and is an answer all the same.
    bool cutsLargeReply = false;

private:
    void describeRequest();
    void describeSecurity();
    void describeWay(const Way &way);
    void watchSilence(Seconds rest);
    void watchWay();
    void giveUp(URLError::Code code);
    void noteSign() { lastSign_ = Clock::shared().uptime(); }

    static int maySend(void *exchange, char *, char *, int, int);
    static size_t headArrived(char *bytes, size_t, size_t length, void *exchange);
    static size_t bodyArrived(char *bytes, size_t, size_t length, void *exchange);
    static size_t giveBody(char *buffer, size_t, size_t length, void *exchange);
    static int rewindBody(void *exchange, curl_off_t offset, int);
    static CURLcode prepareTLS(CURL *, void *context, void *exchange);
    static int judgeServer(X509_STORE_CTX *store, void *exchange);

    size_t refuseAsTooLarge();
    bool trusts(const QList<QSslCertificate> &presented);
    void end(CURLcode result);
    Response response() const;
    URLError errorFor(CURLcode result) const;

    std::shared_ptr<CurlLoop> loop_;
    const SessionOptions &options_;
    const Request request_;
    const QUrl url_;
    CURL *transfer_ = curl_easy_init();
    curl_slist *headers_ = nullptr;
    curl_slist *way_ = nullptr;
    std::array<char, CURL_ERROR_SIZE> errorText_{};
    qsizetype sent_ = 0;
    bool hasGoneOut_ = false;
    bool isRepeated_ = false;
    /// All lines outside of the body: those of interim answers and trailers too.
    QByteArrayList head_;
    size_t headSize_ = 0;
    QByteArray body_;
    bool isCut_ = false;
    bool isAnswered_ = false;
    std::optional<URLError> refusal_;
    Promise<Response> answer_;
    Seconds longestSilence_;
    Seconds lastSign_{};
    Timer silence_;
    Observation moved_;
};
