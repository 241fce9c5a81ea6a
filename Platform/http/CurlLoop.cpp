#include "Platform/http/CurlLoop.h"

void CurlLoop::DeleteLater::operator()(QSocketNotifier *notifier) const
{
    notifier->setEnabled(false);
    notifier->deleteLater();
}

CurlLoop::CurlLoop()
{
    timer_.setSingleShot(true);
    timer_.setTimerType(Qt::PreciseTimer);
    QObject::connect(&timer_, &QTimer::timeout, [this] { goOn(CURL_SOCKET_TIMEOUT, 0); });
    round_.setInterval(500);
    QObject::connect(&round_, &QTimer::timeout, [this] { lookAtAll(); });
    curl_multi_setopt(curl_, CURLMOPT_SOCKETFUNCTION, watch);
    curl_multi_setopt(curl_, CURLMOPT_SOCKETDATA, this);
    curl_multi_setopt(curl_, CURLMOPT_TIMERFUNCTION, wakeAfter);
    curl_multi_setopt(curl_, CURLMOPT_TIMERDATA, this);
    curl_multi_setopt(curl_, CURLMOPT_MAX_HOST_CONNECTIONS, 6L);
}

CurlLoop::~CurlLoop()
{
    curl_multi_cleanup(curl_);
}

void CurlLoop::add(CURL *transfer, std::function<void(CURLcode)> ended)
{
    if (transfers_.empty())
        round_.start();
    transfers_[transfer] = std::move(ended);
    curl_multi_add_handle(curl_, transfer);
}

void CurlLoop::remove(CURL *transfer)
{
    if (transfers_.erase(transfer))
        curl_multi_remove_handle(curl_, transfer);
    if (transfers_.empty())
        round_.stop();
}

int CurlLoop::watch(CURL *, curl_socket_t socket, int events, void *data, void *)
{
    auto *loop = static_cast<CurlLoop *>(data);
    if (events == CURL_POLL_REMOVE) {
        loop->sockets_.erase(socket);
        return 0;
    }
    auto &[read, write] = loop->sockets_[socket];
    loop->listen(read, socket, QSocketNotifier::Read, events & CURL_POLL_IN);
    loop->listen(write, socket, QSocketNotifier::Write, events & CURL_POLL_OUT);
    return 0;
}

void CurlLoop::listen(Notifier &notifier, curl_socket_t socket, QSocketNotifier::Type type, bool enabled)
{
    if (!notifier && enabled) {
        notifier.reset(new QSocketNotifier(socket, type));
        const int event = type == QSocketNotifier::Read ? CURL_CSELECT_IN : CURL_CSELECT_OUT;
        QObject::connect(notifier.get(), &QSocketNotifier::activated, [=, this] { goOn(socket, event); });
    }
    if (notifier)
        notifier->setEnabled(enabled);
}

int CurlLoop::wakeAfter(CURLM *, long milliseconds, void *loop)
{
    auto &timer = static_cast<CurlLoop *>(loop)->timer_;
    if (milliseconds < 0)
        timer.stop();
    else
        timer.start(int(milliseconds));
    return 0;
}

void CurlLoop::goOn(curl_socket_t socket, int events)
{
    int running = 0;
    curl_multi_socket_action(curl_, socket, events, &running);
    endTransfers();
}

/// Only this makes libcurl 7.88 turn to a host's next address. But over HTTP/2 it may then forget a transfer whose
/// answer came along with another's, until the next round: that is why this isn't done at each step.
void CurlLoop::lookAtAll()
{
    int running = 0;
    CURL_IGNORE_DEPRECATION(curl_multi_socket_all(curl_, &running);)
    endTransfers();
}

void CurlLoop::endTransfers()
{
    int waiting = 0;
    while (const auto *message = curl_multi_info_read(curl_, &waiting)) {
        auto *transfer = message->easy_handle;
        const auto result = message->data.result;
        const auto ended = std::move(transfers_.at(transfer));
        remove(transfer);
        ended(result);
    }
}
