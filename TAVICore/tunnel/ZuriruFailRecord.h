#pragma once

/// Why the tunnel last failed to come up, or went down. The extension writes the record, and clears it when a
/// start succeeds; the application and the ask for a replacement node read it.
struct ZuriruFailRecord {
    /// "tcp_timeout", "config_unparsed", "session_lost"…
    QString reason;
    /// "tcp", "tls", "dns"…, or "start_" and the gate that refused the start.
    QString stage;
    QString text;
    /// How long the engine had been trying.
    std::optional<qint64> innerMs;
    /// In seconds since 1970.
    double at = 0;

    bool isStartRefusal() const { return stage.startsWith("start_"); }

    static std::optional<ZuriruFailRecord> last();
    /// The text goes into reports, so it must hold no secret; it is cut to 1000 characters.
    static void write(const QString &reason, const QString &stage, const QString &text,
                      std::optional<qint64> innerMs = {});
    static void recordStartRefusal(const QString &gate, bool hasOptions, const QString &detail = {});
    static void clear();
};
