#pragma once

#include "Platform/tasks/Task.h"

#include <QUrl>

enum class LegalDocumentType { privacyPolicy, termsOfService, licenseAgreement };
/// "privacy_policy", …; the keys of their titles too.
const QStringList &textsOf(LegalDocumentType);

/// The service's legal texts in the language of the moment, each remembered for a day.
class LegalDocuments {
public:
    static LegalDocuments &shared();

    /// Where the brand keeps a document on the web instead; else empty.
    static QUrl brandAddress(LegalDocumentType type);
    /// HTML for the body of a page, as the service wrote it; empty where it has none. Throws APIError.
    Task<QString> load(LegalDocumentType type);

private:
    struct Entry {
        QString fragment;
        double fetchedAt = 0;
        QString language;
    };
    QMap<LegalDocumentType, Entry> cache_;
};
