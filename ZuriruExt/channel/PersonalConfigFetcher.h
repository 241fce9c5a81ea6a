#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "TAVICore/policy/ClientPolicy.h"

class ZuriruRequests;

/// Fetches the person's own configuration through the service channel, so that the end of the channel's window finds
/// one to hand over to. One fetcher tries once.
class PersonalConfigFetcher {
public:
    explicit PersonalConfigFetcher(ClientPolicy::Log log) : log_(std::move(log)) {}

    void fetchPersonalConfigIfNeeded();

private:
    Task<> fetch(ZuriruRequests service);
    Task<std::optional<QString>> askSubscriptionUrl(ZuriruRequests service);
    void log(const QString &line) const { log_("PersonalConfigFetcher: " + line); }

    ClientPolicy::Log log_;
    bool hasStarted_ = false;
    TaskOwner tasks_;
};
