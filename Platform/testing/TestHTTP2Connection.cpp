/*
 * Speaks the server's side of HTTP/2 through nghttp2. read() feeds the socket's bytes to the
 * session, whose callbacks gather fields and body by stream; the frame that ends a request hands
 * it to the TestServer and queues the answer. The same read() then writes out what the session has
 * queued, so an answer leaves in the pass that completed its request.
 */
#include "Platform/testing/TestHTTP2Connection.h"

static uint8_t *bytesOf(QByteArray &text)
{
    return reinterpret_cast<uint8_t *>(text.data());
}

TestHTTP2Connection::TestHTTP2Connection(TestServer &server, QTcpSocket *socket)
    : QObject(socket), server_(server), socket_(*socket)
{
    nghttp2_session_callbacks *callbacks = nullptr;
    nghttp2_session_callbacks_new(&callbacks);
    nghttp2_session_callbacks_set_on_header_callback(callbacks, fieldArrived);
    nghttp2_session_callbacks_set_on_data_chunk_recv_callback(callbacks, bodyArrived);
    nghttp2_session_callbacks_set_on_frame_recv_callback(callbacks, frameArrived);
    // The session copies the callbacks, so they can be freed right after.
    nghttp2_session_server_new(&session_, callbacks, this);
    nghttp2_session_callbacks_del(callbacks);
    // HTTP/2 wants SETTINGS as the server's first frame. It is only queued here; the read() below
    // sends it, and also takes bytes that came before readyRead was connected.
    nghttp2_submit_settings(session_, NGHTTP2_FLAG_NONE, nullptr, 0);

    connect(socket, &QTcpSocket::readyRead, this, &TestHTTP2Connection::read);
    connect(socket, &QTcpSocket::disconnected, socket, &QObject::deleteLater);
    read();
}

TestHTTP2Connection::~TestHTTP2Connection()
{
    nghttp2_session_del(session_);
}

void TestHTTP2Connection::read()
{
    auto received = socket_.readAll();
    if (isSilent_)
        return;
    nghttp2_session_mem_recv(session_, bytesOf(received), size_t(received.size()));
    const uint8_t *bytes = nullptr;
    // An answer given during the receive above may have silenced the connection. Then nothing
    // queued goes out, not even replies on other streams.
    for (ssize_t length = 0; !isSilent_ && (length = nghttp2_session_mem_send(session_, &bytes)) > 0;)
        socket_.write(reinterpret_cast<const char *>(bytes), length);
}

int TestHTTP2Connection::fieldArrived(nghttp2_session *, const nghttp2_frame *frame, const uint8_t *name,
                                      size_t nameLength, const uint8_t *value, size_t valueLength, uint8_t,
                                      void *connection)
{
    auto &request = static_cast<TestHTTP2Connection *>(connection)->streams_[frame->hd.stream_id].request;
    const auto key = QString::fromUtf8(QByteArrayView(name, qsizetype(nameLength)));
    const auto text = QString::fromUtf8(QByteArrayView(value, qsizetype(valueLength)));
    if (key == ":method")
        request.method = text;
    else if (key == ":path")
        request.url = text;
    else if (!key.startsWith(':'))
        request.headers.add(key, text);
    return 0;
}

int TestHTTP2Connection::bodyArrived(nghttp2_session *, uint8_t, int32_t id, const uint8_t *bytes, size_t length,
                                     void *connection)
{
    // The body stays unset until a chunk arrives, so a request without one can be told from one
    // that has it.
    auto &body = static_cast<TestHTTP2Connection *>(connection)->streams_[id].request.body;
    (body ? *body : body.emplace()).append(QByteArrayView(bytes, qsizetype(length)));
    return 0;
}

int TestHTTP2Connection::frameArrived(nghttp2_session *, const nghttp2_frame *frame, void *connection)
{
    const auto &head = frame->hd;
    // HEADERS ends a request that has no body, DATA one that has.
    if ((head.type == NGHTTP2_HEADERS || head.type == NGHTTP2_DATA) && head.flags & NGHTTP2_FLAG_END_STREAM)
        static_cast<TestHTTP2Connection *>(connection)->answer(head.stream_id);
    return 0;
}

void TestHTTP2Connection::answer(int32_t id)
{
    auto &stream = streams_[id];
    server_.requests << stream.request;
    const auto answer = server_.answer(stream.request);
    // Silence is never taken back. A raw answer silences too, so no HTTP/2 frame follows its
    // bytes.
    isSilent_ |= answer.silent || answer.raw;
    if (answer.raw) {
        socket_.write(*answer.raw);
        socket_.disconnectFromHost();
    }
    // Kept in the stream because nghttp2 asks for the body later, through giveBody().
    stream.unsent = stream.request.method == "HEAD" ? QByteArray() : answer.body;

    QList<std::pair<QByteArray, QByteArray>> texts{{":status", QByteArray::number(answer.status)}};
    for (const auto &[name, value] : answer.headers)
        texts << std::pair(name.toLower().toUtf8(), value.toUtf8());
    // The fields point into `texts`, which must therefore be complete by now and live until the
    // submit, where nghttp2 copies them.
    std::vector<nghttp2_nv> fields;
    for (auto &[name, value] : texts)
        fields.push_back({bytesOf(name), bytesOf(value), size_t(name.size()), size_t(value.size())});
    const nghttp2_data_provider body{.read_callback = giveBody};
    nghttp2_submit_response(session_, id, fields.data(), fields.size(), &body);
}

ssize_t TestHTTP2Connection::giveBody(nghttp2_session *, int32_t id, uint8_t *buffer, size_t length, uint32_t *flags,
                                      nghttp2_data_source *, void *connection)
{
    auto &unsent = static_cast<TestHTTP2Connection *>(connection)->streams_[id].unsent;
    // With 20,000 bytes unsent and room for 16,384, the first call gives 16,384 and the second the
    // last 3,616 along with the end flag. An empty body gives 0 bytes and the flag at once.
    const auto part = unsent.left(qsizetype(length));
    std::ranges::copy(part, buffer);
    unsent.remove(0, part.size());
    if (unsent.isEmpty())
        *flags |= NGHTTP2_DATA_FLAG_EOF;
    return part.size();
}
