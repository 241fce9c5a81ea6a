#pragma once

#include "TAVICore/hosts/SignedDocument.h"

/// A host of the service's API, with ways to reach and to recognise it.
struct APIHost {
    /// In lower case.
    QString host;
    /// Literal addresses, for when the name can't be resolved.
    QStringList ips;
    /// Pins of the keys that its certificate may carry (see publicKeyPin).
    QStringList spki;
    void fields(JsonFields &json);
    bool operator==(const APIHost &) const = default;
};

struct APIHostsPayload : SignedPayload {
    QList<APIHost> hosts;
    void fields(JsonFields &json);
    bool isSound() const;
};

/// The service's own, signed list of its hosts. It rides on replies, and a mirror has a copy; all who talk
/// to the service read it.
class SignedAPIHosts : public SignedDocumentOf<APIHostsPayload> {
public:
    static SignedAPIHosts &shared();
    SignedAPIHosts();

    std::optional<APIHost> host(const QString &name) const;
    /// Where the program knows a host from: "baked", or the document's source.
    QString sourceOf(const QString &host) const;
};
