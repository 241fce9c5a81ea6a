#pragma once

#include "Platform/tasks/Loop.h"

/// An observer's place: it is called as long as this is kept.
class [[nodiscard]] Observation {
public:
    Observation() = default;
    explicit Observation(std::shared_ptr<void> place) : place_(std::move(place)) {}
    Observation(Observation &&) = default;
    Observation &operator=(Observation &&) = default;

    void stop() { place_.reset(); }

private:
    std::shared_ptr<void> place_;
};

/// The places that one subject has given out. Calls are queued, never made from inside call().
template <class... Arguments> class Observers {
public:
    using Function = std::function<void(const Arguments &...)>;
    using Place = std::shared_ptr<Function>;

    Place add(Function function)
    {
        std::erase_if(places_, [](const auto &place) { return place.expired(); });
        auto place = std::make_shared<Function>(std::move(function));
        places_.push_back(place);
        return place;
    }
    void call(const Arguments &...arguments) const
    {
        for (const auto &place : places_)
            call(place, arguments...);
    }
    static void call(const std::weak_ptr<Function> &place, const Arguments &...arguments)
    {
        Loop::later([place, arguments...] {
            if (const auto kept = place.lock())
                (*kept)(arguments...);
        });
    }

private:
    std::vector<std::weak_ptr<Function>> places_;
};
