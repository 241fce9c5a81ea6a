/*
 * Maps the groups of notices to their names and to the policy values that switch them on or off.
 */
#include "TAVIONE/messages/NoticeGroup.h"

#include "Platform/values/EnumTexts.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/policy/ClientPolicy.h"

const QStringList &textsOf(NoticeGroup)
{
    static const QStringList texts{"vpn", "account", "network", "lifecycle", "update"};
    return texts;
}

bool isAllowed(NoticeGroup group)
{
    // Indexed by the group's number, so the order must match the enum NoticeGroup.
    static constexpr ClientPolicy::Knob knobs[]{"showVpnNotices", "showAccountNotices", "showNetworkNotices",
                                                "showLifecycleScreens", "showUpdateNotices"};
    // The policy value is a number used as a switch: 0.5 and above allows the group.
    return ClientPolicy::value(knobs[int(group)]) >= 0.5;
}

bool passesNoticeGate(NoticeGroup group, const char *what)
{
    const bool passes = isAllowed(group);
    if (!passes)
        AppLogger::app.info("%s suppressed by policy: %s", what, textOf(group));
    return passes;
}
