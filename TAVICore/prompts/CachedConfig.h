#pragma once

#include "Platform/defaults/Defaults.h"
#include "Platform/json/Json.h"
#include "Platform/tasks/Task.h"
#include "Platform/time/Clock.h"
#include "TAVICore/api/APIError.h"
#include "TAVICore/log/AppLogger.h"

/// Whether the standard defaults hold a date under this key that is less than `span` ago. One from a clock that
/// ran ahead is not: it would hold things up until then.
inline bool happenedWithin(const QString &key, Seconds span)
{
    const auto date = Defaults::standard().get<QDateTime>(key);
    const auto age = date ? Clock::shared().ageOf(date->toMSecsSinceEpoch() / 1000.0) : std::nullopt;
    return age && *age < span;
}

/// Settings that the service tunes. They are asked for once in a while; without an answer the last one holds,
/// however old, and before the first the built-in ones.
template <class Config> class CachedConfig {
public:
    struct Source {
        /// For the log.
        const char *name;
        QString keyPrefix;
        Seconds cacheTTL;
        Task<Config> (*fetch)();
        Config builtIn;
    };
    explicit CachedConfig(Source source) : source_(std::move(source)) {}

    Task<Config> current()
    {
        if (inMemory_ && happenedWithin(timeKey(), source_.cacheTTL))
            co_return *inMemory_;
        if (!co_await fetch()) {
            AppLogger::api.debug("%s: network fetch failed, using cache fallback", source_.name);
            inMemory_ = tryDecode<Config>(Defaults::standard().get(configKey(), QByteArray()));
        }
        co_return inMemory_.value_or(source_.builtIn);
    }

    /// Whatever the age.
    Task<> refresh()
    {
        if (!co_await fetch())
            AppLogger::api.debug("%s.refresh failed", source_.name);
    }

private:
    QString configKey() const { return source_.keyPrefix + ".cached_config_v1"; }
    QString timeKey() const { return source_.keyPrefix + ".cached_config_at_v1"; }

    Task<bool> fetch()
    {
        try {
            inMemory_ = co_await source_.fetch();
        } catch (const APIError &) {
            co_return false;
        }
        Defaults::standard().set(configKey(), encode(*inMemory_));
        Defaults::standard().set(timeKey(), Clock::shared().date());
        co_return true;
    }

    const Source source_;
    std::optional<Config> inMemory_;
};
