#pragma once

#include <QUrl>

/// The pages that the person agrees to: the brand's, else those named in the texts of the language in use, else
/// those of the service's website.
QUrl localizedPrivacyPolicyURL();
QUrl localizedTermsOfServiceURL();
/// The support's page: the one named in the texts of the language in use, else that of the service's website.
QUrl localizedSupportURL();
