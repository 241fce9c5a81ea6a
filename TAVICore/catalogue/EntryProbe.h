#pragma once

#include "Platform/network/Network.h"
#include "Platform/time/Clock.h"
#include "TAVICore/catalogue/VPNEntriesBlock.h"

/// Asks with a TLS handshake whether an address carries a server of a given name. The application probes
/// by itself, or through the running tunnel, to which it sends the targets as a provider message.
class EntryProbe {
public:
    struct Target {
        QString address;
        QString name;
        bool operator==(const Target &) const = default;
        void fields(JsonFields &json);
    };
    struct Answer {
        QString address;
        QString name;
        bool ok = false;
        /// The answer came after the time limit, within the grace.
        std::optional<bool> late;
        std::optional<QString> iface;
        void fields(JsonFields &json);
    };
    struct TLSResult {
        bool ok = false;
        std::optional<QString> iface;
    };

    static Task<TLSResult> tlsResult(QString address, QString sni, Seconds timeout);
    /// With `firstChoice`, a good answer of the first target is all that the caller needs to know.
    enum class Wanted { all, firstChoice };
    /// Probes all targets at once, until all have answered or the grace is over, which begins with the first good
    /// answer or the timeout. A target that is silent until then gives no answer.
    static Task<QList<Answer>> run(QList<Target> targets, Seconds timeout, Seconds grace, Route route = Route::System,
                                   Wanted wanted = Wanted::all);

    /// Waves of at most perSNI targets for one server name, and limit in all.
    static QList<QList<Target>> waves(const QList<Target> &targets, int perSNI, int limit);

    // The provider message and its reply.
    static QByteArray message(const QList<Target> &targets);
    static std::optional<QList<Target>> targets(const QByteArray &message);
    static std::optional<QList<Answer>> answers(const QByteArray &reply);
    /// How long the tunnel may take for its reply.
    static Seconds replyTimeout(const QList<Target> &targets);
    /// The targets that the stored entries name: the tunnel probes nothing else.
    static QList<Target> allowed(const QList<Target> &targets, const VPNEntriesBlock &block);
    /// Probes past the tunnel, as only the tunnel itself can while it is up.
    static Task<QByteArray> answer(QList<Target> targets);
};
