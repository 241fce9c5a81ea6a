#pragma once

#include "Platform/defaults/Defaults.h"
#include "Platform/json/Json.h"
#include "Platform/time/Clock.h"
#include "TAVICore/brand/AppGroup.h"

/// Why a signed document is refused.
enum class Rejection {
    malformed,
    unknownKey,
    revokedKey,
    badSignature,
    wrongPurpose,
    staleVersion,
    expired,
    badHosts,
    revokeNotAllowed,
};
const QStringList &textsOf(Rejection);

/// What the payload of every signed document has.
struct SignedPayload {
    QString purpose;
    qint64 v = 0;
    std::optional<qint64> issued;
    qint64 expires = 0;
    /// Ids of keys that no longer count.
    std::optional<QStringList> revoke;
};

/// A document that may come from anywhere, since only the service can sign it: an envelope of the key's
/// id, the payload and its signature. The newest one is kept in defaults that our processes share.
class SignedDocument {
public:
    /// The only key whose documents may revoke others.
    static constexpr auto backupKeyId = "B";

    struct Kind {
        const char *name;
        const char *purpose;
        /// Begins the keys in the defaults.
        const char *prefix;
        /// In bytes, the envelope included.
        qsizetype longest = 16384;
    };

    explicit SignedDocument(const Kind &kind);
    virtual ~SignedDocument() = default;

    /// Takes a document that is newer than all that were taken under a key still trusted, and says why it
    /// takes none. The one already stored is fine too.
    std::optional<Rejection> offer(const QByteArray &envelope, const QString &source);
    /// The same for what stands in a reply: the envelope as an object, or its text. Anything else is ignored.
    void offer(const QJsonValue &envelope, const QString &source);

    /// While off, there is no document and none is taken. On where the brand names the service's keys.
    bool enabled;
    /// Told of each document taken (its version) or refused (why); of none that is merely old or known.
    std::function<void(const QString &source, std::optional<qint64> version, std::optional<Rejection> why)> onOffer;

protected:
    /// All three throw a Rejection. The first gives the key's id and the payload, whose signature is good.
    std::pair<QString, QByteArray> open(const QByteArray &envelope) const;
    void check(const SignedPayload &payload, double now) const;
    virtual std::pair<QString, SignedPayload> examine(const QByteArray &envelope, double now) const = 0;

    /// The keys are the same for all documents, and so are the revoked ones.
    static bool isRevoked(const QString &keyId);
    QByteArray storedEnvelope() const { return AppGroup::defaults().get<QByteArray>(key("envelope"), {}); }
    QString storedSource() const { return AppGroup::defaults().get<QString>(key("source"), "unknown"); }

private:
    QString key(const char *name) const { return QLatin1StringView(kind_.prefix) + QLatin1StringView(name); }
    std::optional<qint64> take(const QByteArray &envelope, const QString &source);
    QVariantMap versions() const;

    Kind kind_;
};

/// The document with its payload: a record that extends SignedPayload and says with isSound() whether its
/// own contents keep the rules.
template <class Payload> class SignedDocumentOf : public SignedDocument {
public:
    using SignedDocument::SignedDocument;

    /// The stored document while it is valid. Verified once, and again when another process has replaced it.
    std::optional<Payload> current() const
    {
        if (const auto envelope = storedEnvelope(); envelope != known_) {
            known_ = envelope;
            payload_.reset();
            try {
                std::tie(keyId_, payload_) = read(envelope, -std::numeric_limits<double>::infinity());
            } catch (Rejection) { // its key may have been revoked since
            }
        }
        const bool isValid =
            enabled && payload_ && double(payload_->expires) > Clock::shared().now() && !isRevoked(keyId_);
        return isValid ? payload_ : std::nullopt;
    }

private:
    std::pair<QString, SignedPayload> examine(const QByteArray &envelope, double now) const override
    {
        return read(envelope, now);
    }
    std::pair<QString, Payload> read(const QByteArray &envelope, double now) const
    {
        const auto [keyId, bytes] = open(envelope);
        const auto payload = tryDecode<Payload>(bytes);
        if (!payload)
            throw Rejection::malformed;
        check(*payload, now);
        if (!payload->isSound())
            throw Rejection::badHosts;
        if (!payload->revoke.value_or(QStringList()).isEmpty() && keyId != QLatin1StringView(backupKeyId))
            throw Rejection::revokeNotAllowed;
        return {keyId, *payload};
    }

    mutable QByteArray known_;
    mutable QString keyId_;
    mutable std::optional<Payload> payload_;
};
