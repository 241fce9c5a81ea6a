#pragma once

#include <QSocketNotifier>

#include <curl/curl.h>

/// Lets the event loop run libcurl's transfers: notifiers watch its sockets, and a timer rings when it
/// wants to go on by itself. Each Session has one, and with it connections of its own.
class CurlLoop {
public:
    CurlLoop();
    ~CurlLoop();

    /// `ended` is called once, unless the transfer is removed before.
    void add(CURL *transfer, std::function<void(CURLcode)> ended);
    void remove(CURL *transfer);

    /// A transfer ended without an answer. Over HTTP/2 libcurl keeps its connection however dead it is, and has
    /// no way to drop just that one: no further transfer should begin here.
    bool isInDoubt = false;

private:
    /// libcurl may drop a socket while its notifier is at work, hence the late deletion.
    struct DeleteLater {
        void operator()(QSocketNotifier *notifier) const;
    };
    using Notifier = std::unique_ptr<QSocketNotifier, DeleteLater>;

    static int watch(CURL *transfer, curl_socket_t socket, int events, void *loop, void *);
    static int wakeAfter(CURLM *, long milliseconds, void *loop);
    void listen(Notifier &notifier, curl_socket_t socket, QSocketNotifier::Type type, bool enabled);
    void goOn(curl_socket_t socket, int events);
    void lookAtAll();
    void endTransfers();

    std::unordered_map<curl_socket_t, std::pair<Notifier, Notifier>> sockets_;
    std::unordered_map<CURL *, std::function<void(CURLcode)>> transfers_;
    QTimer timer_;
    /// Runs while there are transfers.
    QTimer round_;
    CURLM *curl_ = curl_multi_init();
};
