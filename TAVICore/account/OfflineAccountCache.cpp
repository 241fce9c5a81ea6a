/*
 * Keeps JSON copies of account data in the defaults, each beside a hash of the token that it was
 * saved under. Reading compares that hash with the present token's, and clearing removes both
 * entries of both kinds.
 */
#include "TAVICore/account/OfflineAccountCache.h"

#include "Platform/defaults/Defaults.h"
#include "TAVICore/credentials/KeychainHelper.h"

static QString dataKey(OfflineAccountCache::Kind kind)
{
    return kind == OfflineAccountCache::accountUsage ? "offline.accountUsage.v1" : "offline.dnsProtectionState.v1";
}

static QString ownerKey(OfflineAccountCache::Kind kind)
{
    return dataKey(kind) + ".acct";
}

std::optional<QString> OfflineAccountCache::ownerTag()
{
    const auto token = KeychainHelper::shared().getToken().value_or("");
    if (token.isEmpty())
        return std::nullopt;
    // The tag follows the token and not the person: once the token is replaced, earlier copies no
    // longer match.
    return QString::fromLatin1(QCryptographicHash::hash(token.toUtf8(), QCryptographicHash::Sha256).toHex());
}

void OfflineAccountCache::clear()
{
    for (const auto kind : {dnsProtectionState, accountUsage})
        Defaults::standard().removeAll({dataKey(kind), ownerKey(kind)});
}

void OfflineAccountCache::write(Kind kind, const QByteArray &json)
{
    const auto owner = ownerTag();
    if (!owner)
        return;
    auto &defaults = Defaults::standard();
    // Data and tag change together, so that a copy can't end up beside the tag of another token.
    defaults.transaction([&] {
        defaults.set(dataKey(kind), json);
        defaults.set(ownerKey(kind), owner);
    });
}

QByteArray OfflineAccountCache::read(Kind kind)
{
    const auto owner = ownerTag();
    const auto &defaults = Defaults::standard();
    return owner && owner == defaults.get<QString>(ownerKey(kind)) ? defaults.get(dataKey(kind), QByteArray()) : "";
}
