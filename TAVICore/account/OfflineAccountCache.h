#pragma once

#include "Platform/json/Json.h"

/// The last that the service said of the account, for screens to show at the start and without a network. A copy
/// can be read only under the token under which it was saved.
///
///     OfflineAccountCache::load<VPNUsageStats>(OfflineAccountCache::accountUsage)
struct OfflineAccountCache {
    enum Kind { dnsProtectionState, accountUsage };

    template <class Record> static void save(const Record &record, Kind kind) { write(kind, encode(record)); }
    template <class Record> static std::optional<Record> load(Kind kind) { return tryDecode<Record>(read(kind)); }
    static void clear();

    /// The token's SHA-256; nothing without a token.
    static std::optional<QString> ownerTag();

private:
    static void write(Kind kind, const QByteArray &json);
    static QByteArray read(Kind kind);
};
