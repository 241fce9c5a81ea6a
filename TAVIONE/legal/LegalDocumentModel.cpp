/*
 * Fetches a legal text, reduces it to plain HTML and offers it to QML with its loading and error
 * state. load() resets that state and starts fetch(), which fills in the text or an error; both
 * end with changed(). The static helpers serve the shown page: its style, its links and what
 * following one does.
 */
#include "TAVIONE/legal/LegalDocumentModel.h"

#include "Platform/desktop/Desktop.h"
#include "Platform/texts/Texts.h"
#include "Platform/values/EnumTexts.h"
#include "TAVICore/api/APIError.h"
#include "TAVIONE/legal/LegalDocuments.h"
#include "TAVIONE/legal/PlainHTML.h"

#include <QTextBlock>

void LegalDocumentModel::load(const QString &documentType)
{
    isLoading_ = true;
    error_.clear();
    tasks_.start(fetch(documentType));
    Q_EMIT changed();
}

Task<> LegalDocumentModel::fetch(QString documentType)
{
    try {
        const auto type = fromText<LegalDocumentType>(documentType).value();
        // Emptiness is judged after plainHTML(), so a document that holds nothing but dropped
        // markup counts as empty too.
        htmlContent_ = plainHTML(co_await LegalDocuments::shared().load(type)).trimmed();
        if (htmlContent_.isEmpty())
            error_ = localized("document_content_empty");
    } catch (const APIError &) {
        error_ = localized("error_connection");
    }
    isLoading_ = false;
    Q_EMIT changed();
}

QString LegalDocumentModel::styleSheet(bool isDark)
{
    return QString("<style>"
                   "body { color: %1 } p, li, td, th { line-height: 135% }"
                   "h1, h2, h3, h4, h5, h6 { color: %2; margin-top: 20px; margin-bottom: 10px }"
                   "h1 { font-size: x-large } h2, h3 { font-size: large } strong, b { color: %2 }"
                   "p, ul, ol, table { margin-top: 0; margin-bottom: 12px } li { margin-bottom: 6px }"
                   "a { color: %3 } pre { white-space: pre-wrap } td, th { padding: 4px; text-align: left }"
                   "</style>")
        .arg(isDark ? "#e0e0e0" : "#333333", isDark ? "#ffffff" : "#000000", isDark ? "#4fc3f7" : "#0a5fc8");
}

QList<LinkPlace> LegalDocumentModel::linksIn(QQuickTextDocument *shown)
{
    QList<LinkPlace> links;
    for (auto block = shown->textDocument()->begin(); block.isValid(); block = block.next()) {
        for (const auto &run : block.textFormats()) {
            const auto url = run.format.anchorHref();
            // A run counts from the start of its block: one at 5 in the block at position 100
            // starts at 105.
            const int start = block.position() + run.start;
            // A link with bold words inside comes as several runs. They are joined while they
            // touch and share the address: 105 to 109 and 109 to 115 become one place, 105 to 115.
            if (!links.isEmpty() && links.last().url == url && links.last().end == start)
                links.last().end += run.length;
            else if (!url.isEmpty())
                links << LinkPlace{url, start, start + run.length};
        }
    }
    return links;
}

void LegalDocumentModel::open(const QString &link)
{
    // Only a link that writeMail() turns down is opened as an address.
    if (!Desktop::shared().writeMail(link))
        Desktop::shared().open(link);
}
