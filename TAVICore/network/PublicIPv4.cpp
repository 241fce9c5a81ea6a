/*
 * Judges an IPv4 address by its first two bytes.
 */
#include "TAVICore/network/PublicIPv4.h"

#include "Platform/network/Address.h"

bool isPublicIPv4(const QString &text)
{
    // A text that doesn't parse comes out as 0, which the test for `a == 0` refuses.
    const quint32 address = parseIPv4(text).toIPv4Address();
    const int a = address >> 24;
    const int b = (address >> 16) & 0xff;
    const bool isLocal = a == 0 || a == 10 || a == 127 || (a == 169 && b == 254) || (a == 172 && b >= 16 && b <= 31)
        || (a == 192 && b == 168);
    return !isLocal && (a < 224 || a == 255);
}
