#pragma once

/// The groups of notices within the application that the service can switch off.
enum class NoticeGroup { vpn, account, network, lifecycle, update };
const QStringList &textsOf(NoticeGroup);

bool isAllowed(NoticeGroup group);

/// The same for a notice that is being raised, with a line in the log when it may not show. Its flag goes back then:
///
///     showsAlert_ = passesNoticeGate(NoticeGroup::vpn);
bool passesNoticeGate(NoticeGroup group, const char *what = "notice");
