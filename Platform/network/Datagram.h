#pragma once

#include "Platform/network/Network.h"
#include "Platform/time/Clock.h"

/// Sends one datagram, and waits for a refusal: that is all which UDP ever tells. Throws ConnectionError when one
/// comes, or the datagram can't leave.
Task<> sendDatagram(QString host, quint16 port, QByteArray bytes, Seconds wait, Route route = Route::System);
