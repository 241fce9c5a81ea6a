#pragma once

#include "Platform/values/Observation.h"

/// A value that others follow. An observer gets the value of the moment and then every assignment,
/// equal ones included, each in a later turn of the loop and never from inside the setter.
///
///     Published<VPNStatus> status{VPNStatus::disconnected};
///     seen_ = manager.status.observe([this](VPNStatus status) { show(status); });
template <class T> class Published {
public:
    explicit Published(T value = {}) : value_(std::move(value)) {}
    Published(const Published &) = delete;
    Published &operator=(const Published &) = delete;

    const T &get() const { return value_; }
    operator const T &() const { return value_; }
    const T *operator->() const { return &value_; }

    Published &operator=(T value)
    {
        value_ = std::move(value);
        observers_.call(value_);
        return *this;
    }

    enum Option { Everything = 0, SkipRepeats = 1, SkipFirst = 2 };

    Observation observe(std::function<void(const T &)> observer, int options = Everything) const
    {
        if constexpr (std::equality_comparable<T>) {
            if (options & SkipRepeats) {
                observer = [observer = std::move(observer),
                            last =
                                options & SkipFirst ? std::optional<T>(value_) : std::nullopt](const T &value) mutable {
                    if (last == value)
                        return;
                    last = value;
                    observer(value);
                };
            }
        }
        auto place = observers_.add(std::move(observer));
        if (!(options & SkipFirst))
            observers_.call(place, value_);
        return Observation(std::move(place));
    }

private:
    T value_;
    mutable Observers<T> observers_;
};
