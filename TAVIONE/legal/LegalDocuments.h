#pragma once

#include "Platform/tasks/Task.h"

#include <QUrl>

enum class LegalDocumentType { privacyPolicy, termsOfService, licenseAgreement };
/// The types' names ("privacy_policy", …), which are also the keys of their titles.
const QStringList &textsOf(LegalDocumentType);

/// The service's legal texts in the language of the moment, each remembered for a day.
class LegalDocuments {
public:
    static LegalDocuments &shared();

    /// The web address at which the brand keeps the document; empty when it has none.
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
