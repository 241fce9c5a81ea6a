#pragma once

/// The long-lived services of a process. Each is reached through its own X::shared(), which is
///
///     X &X::shared() { return World::shared<X>(); }
///
/// and made on first use. When the world ends, all tasks end first, then the services, the last one
/// made first. A test opens a world of its own (TestWorld), in which everything is fresh.
class World {
public:
    World();
    World(const World &) = delete;
    ~World();

    /// The service of type T, which is made as a Made unless provide() gave another.
    template <class T, class Made = T> static T &shared()
    {
        auto &world = current();
        if (auto *known = world.find(typeid(T)))
            return *static_cast<T *>(known);
        return world.provide<T>(std::make_shared<Made>());
    }

    /// Puts a service in its place before anybody has asked for it.
    template <class T> T &provide(std::shared_ptr<T> service)
    {
        auto &reference = *service;
        keep(typeid(T), std::move(service));
        return reference;
    }

private:
    static World &current();
    void *find(std::type_index type) const;
    void keep(std::type_index type, std::shared_ptr<void> service);

    World *outer_;
    std::vector<std::pair<std::type_index, std::shared_ptr<void>>> services_;
    std::unordered_map<std::type_index, void *> byType_;
};
