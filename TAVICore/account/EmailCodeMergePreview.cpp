/*
 * Maps the merge preview to JSON and derives its id from the two accounts.
 */
#include "TAVICore/account/EmailCodeMergePreview.h"

#include "Platform/json/Json.h"

JSON_FIELDS(EmailCodeMergeSide, userId, email, devices, subscriptions)
JSON_FIELDS(EmailCodeMergeTransferable, devices, subscriptions)
JSON_FIELDS(EmailCodeMergePreview, source, target, survivorUserId, transferable)

QString EmailCodeMergePreview::id() const
{
    // A missing side and a side without userId both count as -1: source 12 without a target gives
    // "12--1".
    const auto idOf = [](const auto &side) { return side ? side->userId.value_or(-1) : -1; };
    return QStringLiteral("%1-%2").arg(idOf(source)).arg(idOf(target));
}
