#pragma once

/// The groups of notices within the application that the service can switch off.
enum class NoticeGroup { vpn, account, network, lifecycle, update };
const QStringList &textsOf(NoticeGroup);

bool isAllowed(NoticeGroup group);

/// Whether a notice of this group may show; logs a line when it may not. Set the notice's flag from the result:
///
///     showsAlert_ = passesNoticeGate(NoticeGroup::vpn);
bool passesNoticeGate(NoticeGroup group, const char *what = "notice");
