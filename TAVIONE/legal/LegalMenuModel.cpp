/*
 * Decides whether a page of the legal menu opens inside the application or on the web, by whether
 * the brand has an address for it.
 */
#include "TAVIONE/legal/LegalMenuModel.h"

#include "Platform/desktop/Desktop.h"
#include "Platform/texts/Texts.h"
#include "Platform/values/EnumTexts.h"
#include "TAVIONE/legal/LegalDocuments.h"

static QString addressOf(const QString &page)
{
    // A page that is no LegalDocumentType, such as the open source licences, has no address and so
    // opens inside.
    const auto type = fromText<LegalDocumentType>(page);
    return type ? LegalDocuments::brandAddress(*type).toString(QUrl::FullyEncoded) : QString();
}

QString LegalMenuModel::title() const
{
    return path_.isEmpty() ? localized("legal_section") : localized(path_.last());
}

void LegalMenuModel::open(const QString &page)
{
    if (isOnTheWeb(page)) {
        Desktop::shared().open(addressOf(page));
        return;
    }
    // Replaces the path instead of adding to it, so the page lies directly over the menu.
    path_ = {page};
    Q_EMIT changed();
}

bool LegalMenuModel::isOnTheWeb(const QString &page)
{
    return !addressOf(page).isEmpty();
}
