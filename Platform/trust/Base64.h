#pragma once

/// The bytes of a standard base64 text with its padding; nothing when a single character is wrong.
std::optional<QByteArray> decodeBase64(const QString &text);
