#include "TAVIONE/account/MergeCode.h"

MergeCode parseMergeCode(const QString &typed)
{
    // People type blanks between the groups, and a mail may have broken a long code.
    static const QRegularExpression blanks("\\s", QRegularExpression::UseUnicodePropertiesOption), dashes("\\p{Pd}");
    const auto text = QString(typed).remove(blanks);
    if (text.isEmpty())
        return {};
    if (const QUrl link(text); text.contains("://") && link.isValid()) {
        const QUrlQuery query(link);
        if (const auto token = query.queryItemValue("token", QUrl::FullyDecoded); !token.isEmpty())
            return {.token = token};
        const auto code = query.queryItemValue("code", QUrl::FullyDecoded);
        return code.isEmpty() ? MergeCode() : MergeCode{.shortCode = code.toUpper()};
    }
    static const QRegularExpression grouped("^(TAVI)([A-Z0-9]{4})([A-Z0-9]{4})([A-Z0-9]{4})\\z");
    if (const auto groups = grouped.match(QString(text).remove(dashes).toUpper()); groups.hasMatch())
        return {.shortCode = groups.capturedTexts().mid(1).join('-')};
    if (text.size() <= 12)
        return {.shortCode = text.toUpper()};
    return {.token = text};
}
