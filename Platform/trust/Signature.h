#pragma once

enum class SignatureCheck { Valid, BadKey, BadForm, Mismatch };

/// Checks an ECDSA signature (P-256 with SHA-256, in DER form) over a message. The public key is a DER
/// SubjectPublicKeyInfo; one on any other curve is a bad key.
SignatureCheck checkSignature(const QByteArray &message, const QByteArray &signature, const QByteArray &publicKey);
