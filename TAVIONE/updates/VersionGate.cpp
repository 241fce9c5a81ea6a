#include "TAVIONE/updates/VersionGate.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/desktop/Desktop.h"
#include "Platform/json/Json.h"
#include "Platform/process/Program.h"
#include "TAVICore/api/APIError.h"
#include "TAVICore/content/ContentAPI.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVIONE/shell/AppMessages.h"
#include "TAVIONE/shell/Installation.h"
#include "TAVIONE/updates/PromptRecord.h"
#include "TAVIONE/updates/Updater.h"
#include "TAVIONE/updates/Versions.h"

static constexpr auto cacheKey = "version_gate_config_v1";
static constexpr auto shortestAbsence = 3s;

static bool isNewer(const QString &version)
{
    return isVersionLessThan(Program::shared().version, version);
}

static VersionGate::Decision decisionOf(const VersionGateConfig &config)
{
    const auto policy = config.policy.toLower();
    if ((policy != "soft" && policy != "hard") || !isNewer(config.minVersion.value_or("")))
        return {};
    return {policy == "hard" ? VersionGate::Decision::hard : VersionGate::Decision::soft, config.message.value_or("")};
}

static std::optional<QString> newerReleaseOf(const VersionGateConfig &config)
{
    static const QRegularExpression release(R"(^[ \t]*(\d{1,4}(\.\d{1,4}){0,3})[ \t]*\z)");
    const auto &latest = isDirectDistribution() ? config.latestVersionDirect : config.latestVersion;
    const auto version = release.match(latest.value_or("")).captured(1);
    return isNewer(version) ? std::optional(version) : std::nullopt;
}

VersionGate::VersionGate()
{
    evaluate();
    // A start into the tray is no departure.
    leaving_ = Desktop::shared().isActive.observe(
        [this](bool isActive) {
            if (!isActive)
                entry_.leftForegroundAt = Clock::shared().sinceBoot();
        },
        Published<bool>::SkipFirst);
    activation_ = observe<AppDidBecomeActive>([this] {
        noteEntry();
        tasks_.start(refresh());
    });
}

VersionGate &VersionGate::shared()
{
    return World::shared<VersionGate>();
}

void VersionGate::noteEntry()
{
    if (!entry_.leftForegroundAt || Clock::shared().sinceBoot() - *entry_.leftForegroundAt < shortestAbsence)
        return;
    entry_ = {.number = entry_.number + 1};
    // What is due shows at once, not over what they have begun by the time the service answers.
    evaluate();
}

Task<bool> VersionGate::refresh()
{
    bool hasAnswered = false;
    try {
        const auto config = co_await api::versionGate("macos");
        Defaults::standard().set(cacheKey, encode(config));
        hasAnswered = true;
    } catch (const APIError &) {
        AppLogger::app.info("version-gate: ответ не получен — держим кэш (U-b17)");
    }
    evaluate();
    co_return hasAnswered;
}

void VersionGate::evaluate()
{
    const auto config =
        tryDecode<VersionGateConfig>(Defaults::standard().get(cacheKey, QByteArray())).value_or(VersionGateConfig());
    decision_ = decisionOf(config);
    const auto release = newerReleaseOf(config);
    knowsNewerVersion_ = release || decision_.kind != Decision::ok;
    prompt_.reset();
    if (release && decision_.kind == Decision::ok && config.promptEachEntry != false)
        prompt_ = {*release, PromptRecord::load(*release).isFrozen()};
    Q_EMIT changed();
}

std::optional<VersionGate::UpdatePrompt> VersionGate::promptFor(const QObject *surface) const
{
    const auto place = surfaces_.indexOf(surface);
    const bool isShown = prompt_ && !entry_.isPromptDismissed && (prompt_->frozen ? place >= 0 : place == 0);
    return isShown ? prompt_ : std::nullopt;
}

void VersionGate::claimPromptHost(const QObject *surface)
{
    if (surfaces_.contains(surface))
        return;
    surfaces_ << surface;
    connect(surface, &QObject::destroyed, this, &VersionGate::releasePromptHost, Qt::UniqueConnection);
    Q_EMIT changed();
}

void VersionGate::releasePromptHost(const QObject *surface)
{
    surfaces_.removeAll(surface);
    Q_EMIT changed();
}

static QString stateOf(const VersionGate::UpdatePrompt &prompt)
{
    return prompt.frozen ? "frozen" : "normal";
}

void VersionGate::promptShown()
{
    if (!prompt_ || std::exchange(entry_.isShownReported, true))
        return;
    auto record = PromptRecord::load(prompt_->version);
    if (!record.firstShownAt)
        record.firstShownAt = Clock::shared().date();
    record.save();
    record.track("update_prompt_shown", stateOf(*prompt_));
}

void VersionGate::promptLater()
{
    if (!prompt_ || prompt_->frozen)
        return;
    auto record = PromptRecord::load(prompt_->version);
    ++record.laterCount;
    record.save();
    record.track("update_prompt_later");
    entry_.isPromptDismissed = true;
    evaluate();
}

void VersionGate::promptUpdate() const
{
    if (!prompt_)
        return;
    PromptRecord::load(prompt_->version).track("update_prompt_update", stateOf(*prompt_));
    if (isDirectDistribution())
        Updater::shared().checkForUpdates();
    else
        Updater::shared().openStore();
}
