/*
 * Picks each page from the first source that has one: the brand, the localized texts, then a tab
 * of the website.
 */
#include "TAVIONE/language/LegalLinks.h"

#include "Platform/texts/Texts.h"
#include "TAVICore/brand/BrandConfig.h"

namespace {

QUrl page(const QUrl &ofBrand, const QString &ofLanguage, const QString &tab)
{
    if (!ofBrand.isEmpty())
        return ofBrand;
    const QUrl url(ofLanguage);
    // A text that is no full https address, such as a bare text key, has no scheme or host and
    // falls through to the website.
    if (url.scheme() == "https" && !url.host().isEmpty())
        return url;
    QUrl website = BrandConfig::current().websiteURL;
    website.setPath("/information");
    website.setQuery("tab=" + tab);
    return website;
}

} // namespace

QUrl localizedPrivacyPolicyURL()
{
    return page(BrandConfig::current().privacyURL, localized("onboarding_consent_privacy_url"), "privacy-policy");
}

QUrl localizedTermsOfServiceURL()
{
    return page(BrandConfig::current().termsURL, localized("onboarding_consent_terms_url"), "terms-of-service");
}

QUrl localizedSupportURL()
{
    return page({}, localized("onboarding_support_contact_url"), "contact");
}
