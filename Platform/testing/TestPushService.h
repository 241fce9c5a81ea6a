#pragma once

#include "Platform/push/PushService.h"

/// A push service that works, for a test to provide to its world.
class TestPushService : public PushService {
public:
    /// Without a token, registering fails.
    std::optional<QByteArray> token;

    void deliver(const QJsonObject &message) { messages_.call(message); }
    void tap(const QJsonObject &message) { taps_.call(message); }

    Task<QByteArray> registerDevice() override
    {
        if (!token)
            throw std::runtime_error("the push service is away");
        co_return *token;
    }
};
