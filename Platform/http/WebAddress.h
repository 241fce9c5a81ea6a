#pragma once

/// Whether a text leads to a host by http or https. QUrl calls almost anything valid.
inline bool isWebAddress(const QString &text)
{
    const QUrl url(text);
    return url.isValid() && (url.scheme() == "https" || url.scheme() == "http") && !url.host().isEmpty();
}
