#pragma once

// What the stand-in engine and DevService's nodes say to each other. The engine asks for the path with the person's
// credentials, and from then on sends a line at every beat. To each the node answers with a line that begins with
// one word: "fine", "denied", or the trouble that the engine is to have.

enum class EngineTrouble {
    /// Starts fail, and a running engine gives up.
    fail,
    /// The tunnel is up, but no bytes arrive and no query is answered.
    silent,
    /// Every document is rejected.
    reject,
    /// The engine's process is killed.
    die,
};

inline const QStringList &textsOf(EngineTrouble)
{
    static const QStringList texts{"fail", "silent", "reject", "die"};
    return texts;
}

namespace NodeLine {

constexpr auto path = "/tunnel";
constexpr auto fine = "fine";
constexpr auto denied = "denied";

/// Long enough to show in the byte counts.
inline QByteArray line(const QString &word)
{
    return word.toUtf8().leftJustified(2047) + '\n';
}

} // namespace NodeLine
