#pragma once

#include "Platform/tasks/Task.h"

/// The tunnel configurations of a list, and how the list is called.
struct SubscriptionConfigs {
    QStringList configs;
    std::optional<QString> name;
    /// The location group that the service says it has served.
    std::optional<QString> servedGroup;
};

/// Lists of configurations, the service's and others'.
namespace api {

Task<SubscriptionConfigs> fetchSubscriptionConfigsWithName(QString url);
Task<QStringList> fetchSubscriptionConfigs(QString url);

} // namespace api
