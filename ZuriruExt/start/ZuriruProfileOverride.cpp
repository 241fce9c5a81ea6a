#include "ZuriruExt/start/ZuriruProfileOverride.h"

#include "TAVICore/tunnel/ProfileDocument.h"
#include "TAVICore/tunnel/TrustZuriruConfig.h"

void ZuriruProfileOverride::set(const QString &toml)
{
    const QMutexLocker locked(&lock_);
    toml_ = toml;
}

void ZuriruProfileOverride::clear()
{
    const QMutexLocker locked(&lock_);
    toml_.reset();
}

ZuriruProfileOverride::Configuration ZuriruProfileOverride::apply(Configuration saved) const
{
    const QMutexLocker locked(&lock_);
    if (toml_)
        saved["config"] = *toml_;
    return saved;
}

std::optional<QString> ZuriruProfileOverride::savedConfig(const Configuration &saved)
{
    const auto config = ProfileDocument::readFrom(saved);
    return config ? std::optional(TrustZuriruConfig::addingStoredEntryCredentials(*config)) : std::nullopt;
}
