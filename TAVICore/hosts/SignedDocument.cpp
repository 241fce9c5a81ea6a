/*
 * Verifies signed documents and keeps the newest of each kind in the shared defaults. offer() runs
 * take() in a transaction; take() calls examine(), which the template in the header builds from
 * open(), check() and the payload's isSound(). Refusals travel as thrown Rejections until offer()
 * turns them into its result.
 */
#include "TAVICore/hosts/SignedDocument.h"

#include "Platform/trust/Base64.h"
#include "Platform/trust/Signature.h"
#include "TAVICore/brand/BrandConfig.h"
#include "TAVICore/log/AppLogger.h"

namespace {

// Written out instead of built with key(), so that a key revoked by one kind of document is
// revoked for all kinds.
constexpr auto revokedKey = "apiHosts.revoked";

struct Envelope {
    QString kid;
    QString payload;
    QString sig;
    void fields(JsonFields &json);
};
JSON_FIELDS(Envelope, kid, payload, sig)

/// Empty when there is none.
QByteArray signatureOf(const QByteArray &envelope)
{
    const auto read = tryDecode<Envelope>(envelope);
    return read ? decodeBase64(read->sig).value_or(QByteArray()) : QByteArray();
}

} // namespace

const QStringList &textsOf(Rejection)
{
    // In the order of the Rejection enum; a new value there needs its text at the same place here.
    static const QStringList texts{"malformed",    "unknownKey", "revokedKey", "badSignature",    "wrongPurpose",
                                   "staleVersion", "expired",    "badHosts",   "revokeNotAllowed"};
    return texts;
}

SignedDocument::SignedDocument(const Kind &kind) : enabled(!BrandConfig::current().documentKeys.isEmpty()), kind_(kind)
{
}

std::optional<Rejection> SignedDocument::offer(const QByteArray &envelope, const QString &source)
{
    if (!enabled)
        return Rejection::unknownKey;
    std::optional<qint64> version;
    std::optional<Rejection> why;
    try {
        // The comparison with stored versions and the writes belong in one transaction: another
        // process could otherwise store a newer document in between and have it overwritten by an
        // older one.
        version = AppGroup::defaults().transaction([&] { return take(envelope, source); });
    } catch (Rejection reason) {
        why = reason;
    }
    // What is left for the last branch is a stale document or the one already stored: neither is
    // logged or passed to onOffer.
    if (why && why != Rejection::staleVersion)
        AppLogger::api.error("%s: %@ refused — %@", kind_.name, source, textOf(*why));
    else if (version)
        AppLogger::api.info("%s: took v%ld from %@", kind_.name, *version, source);
    else
        return why;
    if (onOffer)
        onOffer(source, version, why);
    return why;
}

void SignedDocument::offer(const QJsonValue &envelope, const QString &source)
{
    // Printing the object anew does no harm, because the signature covers the decoded payload and
    // not the envelope's own text.
    const auto bytes = envelope.isObject() ? printJson(envelope) : envelope.toString().toUtf8();
    if (!bytes.trimmed().isEmpty())
        offer(bytes, source);
}

/// Gives the version when the document is news.
std::optional<qint64> SignedDocument::take(const QByteArray &envelope, const QString &source)
{
    const auto [keyId, payload] = examine(envelope, Clock::shared().now());
    // Compares signatures, not bytes, since the same document may arrive with other spacing. It
    // comes after examine(), so a stored document that has expired meanwhile is still reported as
    // refused.
    if (signatureOf(envelope) == signatureOf(storedEnvelope()))
        return std::nullopt;

    auto &store = AppGroup::defaults();
    const auto newlyRevoked = payload.revoke.value_or(QStringList());
    auto revoked = store.get<QStringList>(revokedKey, {}) + newlyRevoked;
    auto versions = this->versions();
    for (auto taken = versions.cbegin(); taken != versions.cend(); ++taken) {
        // Versions count across keys. With A at 7 and B at 3, version 5 under B is stale; if A is
        // revoked, even by this very document, only B's 3 counts and 5 is taken.
        if (!revoked.contains(taken.key()) && payload.v <= taken->toLongLong())
            throw Rejection::staleVersion;
    }

    // Nothing is stored before this point, so a refused document can't revoke a key.
    if (!newlyRevoked.isEmpty()) {
        revoked.removeDuplicates();
        revoked.sort();
        store.set(revokedKey, revoked);
    }
    versions[keyId] = payload.v;
    store.set(key("vByKid"), versions);
    store.set(key("envelope"), envelope);
    store.set(key("v"), payload.v);
    store.set(key("source"), source);
    return payload.v;
}

/// The newest version taken under each key. Older programs kept only the last one.
QVariantMap SignedDocument::versions() const
{
    const auto &store = AppGroup::defaults();
    if (const auto known = store.get<QVariantMap>(key("vByKid")))
        return *known;
    const auto last = store.get<qint64>(key("v"), 0);
    // Valid versions begin at 1, so anything less means that none was taken.
    if (last < 1)
        return {};
    const auto envelope = tryDecode<Envelope>(storedEnvelope());
    // The old form has no key id beside the version, so it is read from the stored envelope, with
    // "A" where that can't be decoded.
    return {{envelope ? envelope->kid : "A", last}};
}

std::pair<QString, QByteArray> SignedDocument::open(const QByteArray &envelope) const
{
    // The length is tested first, so an oversized envelope is never parsed.
    const auto read = envelope.size() > kind_.longest ? std::nullopt : tryDecode<Envelope>(envelope);
    const auto payload = read ? decodeBase64(read->payload) : std::nullopt;
    const auto signature = read ? decodeBase64(read->sig) : std::nullopt;
    if (!payload || !signature)
        throw Rejection::malformed;

    const auto key = decodeBase64(BrandConfig::current().documentKeys.value(read->kid));
    const auto verdict = checkSignature(*payload, *signature, key.value_or(QByteArray()));
    if (verdict == SignatureCheck::BadKey)
        throw Rejection::unknownKey;
    // Asked before the signature's verdict: a document under a revoked key is reported as
    // revokedKey even if its signature is bad as well.
    if (isRevoked(read->kid))
        throw Rejection::revokedKey;
    if (verdict != SignatureCheck::Valid)
        throw Rejection::badSignature;
    return {read->kid, *payload};
}

bool SignedDocument::isRevoked(const QString &keyId)
{
    return AppGroup::defaults().get<QStringList>(revokedKey, {}).contains(keyId);
}

void SignedDocument::check(const SignedPayload &payload, double now) const
{
    if (payload.purpose != QLatin1StringView(kind_.purpose))
        throw Rejection::wrongPurpose;
    if (payload.v < 1 || payload.v > std::numeric_limits<qint32>::max())
        throw Rejection::malformed;
    // A document that expires at this very second is refused. current() passes minus infinity to
    // get by this test, and compares the expiry with the clock at each call instead.
    if (double(payload.expires) <= now)
        throw Rejection::expired;
}
