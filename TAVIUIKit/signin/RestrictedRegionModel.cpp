/*
 * Turns the state's reason and status keys into localized texts, looked up anew at each read.
 */
#include "TAVIUIKit/signin/RestrictedRegionModel.h"

#include "Platform/texts/Texts.h"

static QString subtitleKey(const RestrictedRegionReason &reason)
{
    switch (reason.kind) {
    case RestrictedRegionReason::custom:
        return reason.customKey;
    case RestrictedRegionReason::authBootstrap:
        return textKey("init_restricted_wait");
    case RestrictedRegionReason::subscriptionRefresh:
        return textKey("init_restricted_subscription_refresh");
    case RestrictedRegionReason::repairButton:
        return textKey("init_restricted_repair");
    case RestrictedRegionReason::subscriptionRecovery:
        return textKey("init_restricted_subscription_recovery");
    }
    // The switch has no default, so a compiler can warn of a new kind that lacks a text. Each kind
    // must return above.
    Q_UNREACHABLE();
}

void RestrictedRegionModel::setState(const RestrictedRegionState &state)
{
    state_ = state;
    Q_EMIT changed();
}

QString RestrictedRegionModel::subtitle() const
{
    const auto key = subtitleKey(state_.reason);
    const auto text = localized(key);
    // A text equal to its key counts as missing, so a custom key without a translation falls back
    // to the general wait text. status() has no such fallback.
    return text == key ? localized("init_restricted_wait") : text;
}

QString RestrictedRegionModel::status() const
{
    return localized(state_.statusKey);
}
