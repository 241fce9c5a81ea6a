#pragma once

#include "TAVICore/prompts/AppRatingConfig.h"
#include "TAVICore/prompts/CachedConfig.h"

/// Which of the maker's applications this is: each has its own counts and thresholds.
enum class AppRatingAppKind { taviVpn, velmora };

/// A good or a bad moment.
struct AppRatingEvent {
    enum Kind { vpnConnectedSuccessfully, messageSent, callCompleted, vpnDisconnectFailure, callFailed };
    Kind kind;
    /// How long a completed call was.
    Seconds duration = 0s;

    bool isNegative() const { return kind == vpnDisconnectFailure || kind == callFailed; }
};

/// Counts good moments, and asks for a review when enough have gathered: not soon after the installation, the last
/// request or a bad moment.
class AppRatingPrompter {
public:
    /// The first one on a device fixes the date of the installation.
    explicit AppRatingPrompter(AppRatingAppKind kind = AppRatingAppKind::taviVpn);
    static AppRatingPrompter &shared();

    /// Shows the prompt of the store that the application came from. Without one, nothing is asked or noted as asked.
    std::function<void()> requestReview;
    std::function<void(const QString &event)> analyticsLogger = [](const QString &) {};
    CachedConfig<AppRatingConfig> config;

    Task<> track(AppRatingEvent event);
    Task<std::optional<QUrl>> directReviewURL();
    void directReviewTapped() const;
    void optOut() const;
    static qint64 requestCountInYear();

private:
    bool isGoodMoment(const AppRatingConfig &settings) const;
    bool hasReachedThreshold(const AppRatingConfig &settings) const;
    void ask() const;

    const AppRatingAppKind kind_;
};
