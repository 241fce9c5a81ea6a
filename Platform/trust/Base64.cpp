#include "Platform/trust/Base64.h"

std::optional<QByteArray> decodeBase64(const QString &text)
{
    // Qt accepts a text without its padding.
    if (text.size() % 4 != 0)
        return std::nullopt;
    const auto decoded = QByteArray::fromBase64Encoding(text.toUtf8(), QByteArray::AbortOnBase64DecodingErrors);
    return decoded ? std::optional(*decoded) : std::nullopt;
}
