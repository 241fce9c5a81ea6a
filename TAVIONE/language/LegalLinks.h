#pragma once

#include <QUrl>

/// The pages that the person agrees to: the brand's, else those named in the texts of the language in use, else
/// those of the service's website.
QUrl localizedPrivacyPolicyURL();
QUrl localizedTermsOfServiceURL();
/// Where the support is reached: likewise, but never the brand's.
QUrl localizedSupportURL();
