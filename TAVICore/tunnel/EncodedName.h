#pragma once

/// A domain as it goes over the network, in ASCII. One that is written so already stays as it is.
inline QString encodedName(const QString &domain)
{
    if (std::ranges::all_of(domain, [](QChar letter) { return letter < QChar(128); }))
        return domain;
    const auto encoded = QUrl::toAce(domain);
    return encoded.isEmpty() ? domain : QString::fromLatin1(encoded);
}
