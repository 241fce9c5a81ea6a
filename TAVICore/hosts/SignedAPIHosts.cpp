/*
 * Gives the signed host list its fields, its rules and its lookup. SignedDocumentOf decodes the
 * payload and then asks isSound(), so one bad host refuses the whole list. host() and sourceOf()
 * go through current(), and so see the list only while it is valid.
 */
#include "TAVICore/hosts/SignedAPIHosts.h"

#include "Platform/network/Address.h"
#include "Platform/trust/Base64.h"
#include "Platform/world/World.h"

void APIHost::fields(JsonFields &json)
{
    json("host", host);
    json.defaulted("ips", ips);
    json.defaulted("spki", spki);
    // Lowered after reading, since isHostName() accepts only small letters and host() compares
    // with a lowered name.
    host = host.toLower();
}

JSON_FIELDS(APIHostsPayload, purpose, v, issued, expires, hosts, revoke)

namespace {

bool isHostName(const QString &text)
{
    static const QRegularExpression form(R"(\A(?:(?!-)[a-z0-9-]{1,63}(?<!-)\.)+(?!-|\d+\z)[a-z0-9-]{1,63}(?<!-)\z)");
    return text.size() <= 253 && form.match(text).hasMatch();
}

bool isPin(const QString &text)
{
    const auto digest = decodeBase64(text);
    return digest && digest->size() == 32;
}

bool isSound(const APIHost &host)
{
    return isHostName(host.host) && host.ips.size() <= 8 && host.spki.size() <= 4
        && std::ranges::all_of(host.spki, isPin) && std::ranges::all_of(host.ips, isPublicAddress);
}

} // namespace

bool APIHostsPayload::isSound() const
{
    return !hosts.isEmpty() && hosts.size() <= 16
        && std::ranges::all_of(hosts, [](const auto &host) { return ::isSound(host); });
}

SignedAPIHosts &SignedAPIHosts::shared()
{
    return World::shared<SignedAPIHosts>();
}

SignedAPIHosts::SignedAPIHosts() : SignedDocumentOf({"SignedAPIHosts", "tavi-api-hosts", "apiHosts."}) {}

std::optional<APIHost> SignedAPIHosts::host(const QString &name) const
{
    const auto document = current();
    if (!document)
        return std::nullopt;
    const auto found = std::ranges::find(document->hosts, name.toLower(), &APIHost::host);
    return found == document->hosts.end() ? std::nullopt : std::optional(*found);
}

QString SignedAPIHosts::sourceOf(const QString &host) const
{
    // A host named only by an expired or revoked list counts as "baked" too.
    return this->host(host) ? storedSource() : "baked";
}
