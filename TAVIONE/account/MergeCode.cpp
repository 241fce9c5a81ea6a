#include "TAVIONE/account/MergeCode.h"

MergeCode parseMergeCode(const QString &typed)
{
    const QString text = typed.trimmed();
    if (text.isEmpty())
        return {};
    if (const QUrl link(text); text.contains("://") && link.isValid()) {
        const QUrlQuery query(link);
        if (const auto token = query.queryItemValue("token", QUrl::FullyDecoded); !token.isEmpty())
            return {.token = token};
        const auto code = query.queryItemValue("code", QUrl::FullyDecoded);
        return code.isEmpty() ? MergeCode() : MergeCode{.shortCode = code.toUpper()};
    }
    static const QRegularExpression grouped("^TAVI(-[A-Z0-9]{4}){3}\\z");
    if (text.size() <= 12 || grouped.match(text.toUpper()).hasMatch())
        return {.shortCode = text.toUpper()};
    return {.token = text};
}
