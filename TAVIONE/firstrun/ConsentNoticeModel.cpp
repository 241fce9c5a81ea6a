/*
 * Supplies the consent notice with its two legal links and records its opening and closing as
 * client events.
 */
#include "TAVIONE/firstrun/ConsentNoticeModel.h"

#include "Platform/texts/Texts.h"
#include "TAVICore/events/ClientEventQueue.h"
#include "TAVIONE/language/LegalLinks.h"

ConsentNoticeModel::ConsentNoticeModel()
    : language_(Texts::shared().language.observe([this](const QString &) { Q_EMIT changed(); }))
{
}

QString ConsentNoticeModel::links() const
{
    // The four values are filled in by one call, so a "%20" in an encoded address isn't mistaken
    // for a placeholder, as it could be with chained calls.
    return QString("[%1](%2)    [%3](%4)")
        .arg(localized("terms_of_service"), localizedTermsOfServiceURL().toString(QUrl::FullyEncoded),
             localized("privacy_policy"), localizedPrivacyPolicyURL().toString(QUrl::FullyEncoded));
}

void ConsentNoticeModel::noteShown(const QString &source)
{
    ClientEventQueue::shared().track({.event = "consent_notice_shown", .state = source});
}

void ConsentNoticeModel::noteClosed(const QString &source)
{
    ClientEventQueue::shared().track({.event = "consent_notice_closed", .state = source});
}
