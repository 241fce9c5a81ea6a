/*
 * Reduces typed or pasted text to a bare domain in lower case and then checks its form.
 * normalize() strips the parts of an address from the outside in, and isDomain() accepts only two
 * or more labels of 1 to 63 characters, none of which starts or ends with a hyphen.
 */
#include "TAVICore/protection/DNSProtectionDomainInput.h"

static bool isDomain(const QString &text)
{
    // Letters of all scripts; the last label is no number, so that addresses are none.
    static const QRegularExpression form("^((?!-)[\\p{L}\\p{M}\\p{N}-]{1,63}(?<!-)\\.)+"
                                         "(?!-|[0-9]+\\z)[\\p{L}\\p{M}\\p{N}-]{1,63}(?<!-)\\z",
                                         QRegularExpression::UseUnicodePropertiesOption);
    return text.size() <= 253 && form.match(text).hasMatch();
}

std::optional<QString> DNSProtectionDomainInput::normalize(const QString &typed)
{
    static const QRegularExpression scheme("\\A[a-z][a-z0-9+.-]*://");
    static const QRegularExpression path("[/?#]");
    static const QRegularExpression port(":[0-9]*\\z");
    QString text = typed.trimmed().toLower();
    text.remove(scheme);
    // Without a match indexOf() gives -1, and left() then returns the whole text. The cut comes
    // before the search for '@', which may also occur in a path.
    text = text.left(text.indexOf(path));
    text.remove(0, text.lastIndexOf('@') + 1);
    text.remove(port);
    while (text.startsWith("*."))
        text.remove(0, 2);
    // The port is gone by now, so "example.com.:443" loses its dot here too.
    while (text.endsWith('.'))
        text.chop(1);
    if (text.startsWith("www.") && text.split('.', Qt::SkipEmptyParts).size() > 2)
        text.remove(0, 4);
    return isDomain(text) ? std::optional(text) : std::nullopt;
}
