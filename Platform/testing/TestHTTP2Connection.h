#pragma once

#include "Platform/testing/TestServer.h"

#include <QTcpSocket>

#include <nghttp2/nghttp2.h>

/// A connection of a TestServer that speaks HTTP/2; it ends with its socket. Of an answer it takes status, headers and
/// body, or `raw`. One that is `silent` silences the whole connection, as a network does that has forgotten it.
class TestHTTP2Connection : public QObject {
public:
    TestHTTP2Connection(TestServer &server, QTcpSocket *socket);
    ~TestHTTP2Connection() override;

private:
    struct Stream {
        Request request;
        QByteArray unsent;
    };

    static int fieldArrived(nghttp2_session *, const nghttp2_frame *frame, const uint8_t *name, size_t nameLength,
                            const uint8_t *value, size_t valueLength, uint8_t, void *connection);
    static int bodyArrived(nghttp2_session *, uint8_t, int32_t id, const uint8_t *bytes, size_t length,
                           void *connection);
    static int frameArrived(nghttp2_session *, const nghttp2_frame *frame, void *connection);
    static ssize_t giveBody(nghttp2_session *, int32_t id, uint8_t *buffer, size_t length, uint32_t *flags,
                            nghttp2_data_source *, void *connection);

    void read();
    void answer(int32_t id);

    TestServer &server_;
    QTcpSocket &socket_;
    nghttp2_session *session_ = nullptr;
    std::map<int32_t, Stream> streams_;
    bool isSilent_ = false;
};
