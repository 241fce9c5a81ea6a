#pragma once

#include "TAVICore/catalogue/VPNEntriesBlock.h"
#include "TAVICore/hosts/SignedDocument.h"

struct VPNEntriesPayload : SignedPayload {
    QList<VPNEntry> entries;
    void fields(JsonFields &json);
    bool isSound() const;
};

/// Entries in reserve, for when all of the person's own have failed. The list is signed, so that it can
/// come from anywhere.
class SignedVPNEntries : public SignedDocumentOf<VPNEntriesPayload> {
public:
    static SignedVPNEntries &shared();
    SignedVPNEntries();
};
