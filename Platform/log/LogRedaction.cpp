#include "Platform/log/LogRedaction.h"

QString LogRedaction::uri(const QString &text)
{
    if (text.isEmpty())
        return "<empty>";
    static const QRegularExpression link("^([A-Za-z][A-Za-z0-9+.-]*://)([^/?#]*)@([^?@]*)(?:\\?|\\z)");
    const auto match = link.match(text);
    if (!match.hasMatch())
        return QString("<%1 chars, not a URI>").arg(text.size());
    // A name without a password is the secret itself.
    const QString user = match.captured(2).contains(':') ? match.captured(2).section(':', 0, 0) : QString();
    return match.captured(1) + (user.isEmpty() ? "?" : user) + ":***@" + match.captured(3)
        + QString(" (%1 chars)").arg(text.size());
}

QString LogRedaction::secrets(QString text)
{
    // A password may hold any character itself: rather too much is masked than a part of it shown.
    static const QRegularExpression password(R"(([A-Za-z][A-Za-z0-9+.\-]*://[^\s:/?#]*):[^\s"]*@)");
    static const QRegularExpression query(R"(([A-Za-z][A-Za-z0-9+.\-]*://[^\s?"]*\?)[^\s"]+)");
    // A value is quoted, or quoted inside a quoted text, or ends at a blank.
    static const QRegularExpression word(R"(((?:password|passwd|secret|token|key|psk)(?:\\?")?\s*[=:]\s*))"
                                         R"((?:"(?:[^"\\]++|\\.)*+"?|\\"(?:[^\\]++|\\\\\\"|\\[^"])*+(?:\\")?|\S+))",
                                         QRegularExpression::CaseInsensitiveOption);
    static const QRegularExpression name(R"(([A-Za-z][A-Za-z0-9+.\-]*://)[^\s:/?#"]+@(?![^\s"]*@))");
    static const QRegularExpression bearer(R"(((?:authorization[\\"]*\s*[=:]\s*[\\"]*(?:\w+ +)?)|\bbearer +)[^\s"\\]+)",
                                           QRegularExpression::CaseInsensitiveOption);
    return text.replace(bearer, "\\1***")
        .replace(name, "\\1***@")
        .replace(password, "\\1:***@")
        .replace(query, "\\1***")
        .replace(word, "\\1***");
}
