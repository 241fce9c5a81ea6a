#include "Platform/log/LogRedaction.h"

QString LogRedaction::url(const QString &text)
{
    if (text.isEmpty())
        return "none";
    const QUrl url(text);
    if (url.host().isEmpty())
        return "<url>";
    const auto length = QString::number(url.path().size() + url.query().size());
    return QString("%1://%2/…(%3 chars)").arg(url.scheme().isEmpty() ? "?" : url.scheme(), url.host(), length);
}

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
    const auto pattern = [](const QString &pattern) {
        return QRegularExpression(pattern, QRegularExpression::CaseInsensitiveOption);
    };
    // JSON may escape a slash.
    static const QString scheme = R"([a-z][a-z0-9+.\-]*:\\*/\\*/)";
    // A name without a password is the secret itself. A password may hold any character: rather too much is masked
    // than a part of it shown.
    static const auto name = pattern('(' + scheme + R"()[^\s:/?#"]+@)");
    static const auto password = pattern('(' + scheme + R"([^\s:/?#]*):[^\s"]*@)");
    static const auto query = pattern('(' + scheme + R"([^\s?"]*\?)[^\s"]+)");
    static const auto bearer = pattern(R"(((?:authorization[\\"']*\s*[=:]\s*[\\"'\[]*(?:(?:bearer|basic) +)?))"
                                       R"(|\bbearer +)(?:(?<!bearer |basic )[a-z]+ +)?[^\s"'\\]+)");
    // A value ends at a blank, or at the quote that it begins with; each text around it escapes that once more.
    static const auto word = pattern(R"(((?:password|passwd|secret|token|key|psk)(?:\\*["'])?\s*[=:]\s*))"
                                     R"((?:(?:\w+\()?(\\*)(["'])(?:[^\\"']++|(?!\2\3)\\*+.)*+(?:\2\3)?|\S+))");
    return text.replace(bearer, "\\1***")
        .replace(name, "\\1***@")
        .replace(password, "\\1:***@")
        .replace(query, "\\1***")
        .replace(word, "\\1***");
}
