/*
 * Splits a chat message into plain and linked pieces, and cuts an account name down to one that
 * the assistant may use. One shared pattern finds the candidates, linkOf turns each match into a
 * text with its address, and segments checks that address and fills the gaps with plain text. The
 * pattern takes its hosts and handles from ServiceSites when it is built.
 */
#include "TAVIONE/chat/ChatLinks.h"

#include "Platform/world/World.h"
#include "TAVICore/brand/ServiceSites.h"

namespace {

/// A pattern for any of the texts. Without texts it matches nothing.
QString anyOf(QStringList texts)
{
    // Escaped, the dot in "example.com" matches only a dot, not the sign in "exampleXcom".
    for (auto &text : texts)
        text = QRegularExpression::escape(text);
    // An empty group would match at every position, while the empty negative lookahead fails
    // everywhere.
    return texts.isEmpty() ? "(?!)" : "(?:" + texts.join('|') + ')';
}

struct LinkPattern : QRegularExpression {
    LinkPattern()
    {
        const QString inAddress = R"([A-Za-z0-9\-._~:/?#@!$&'()*+,;=%])";
        // A handle is linked through the first messenger host, so without a host no handle may
        // match: linkOf calls first() on that list.
        const auto handles =
            ServiceSites::messengerHosts().isEmpty() ? QStringList() : ServiceSites::messengerHandles();
        const QStringList kinds = {
            R"(\[(?<label>[^\]\n]+)\]\((?<address>https?://[^\s)]+)\))", "https?://" + inAddress + '+',
            R"((?<![\p{L}\p{N}@._/-])(?:(?:[A-Za-z0-9-]+\.)*)" + anyOf(ServiceSites::domains()) + '|'
                + anyOf(ServiceSites::messengerHosts() + ServiceSites::problemReportHosts()) + ")(?:/" + inAddress
                + R"(*)?(?!\.?[\p{L}\p{N}-]))",
            R"((?<![\p{L}\p{N}_@.])@(?<handle>)" + anyOf(handles) + R"()(?![\p{L}\p{N}_]))"};
        setPattern(kinds.join('|'));
        setPatternOptions(CaseInsensitiveOption | UseUnicodePropertiesOption);
    }
};

/// Without the marks that belong to the sentence around it.
QString bareLink(QString text)
{
    auto unpaired = text.count(')') - text.count('(');
    while (!text.isEmpty() && (text.endsWith(')') ? unpaired-- > 0 : QStringView(u".,;:!?'\"*").contains(text.back())))
        text.chop(1);
    return text;
}

/// The link, and how much of the match it takes.
std::pair<ChatSegment, qsizetype> linkOf(const QRegularExpressionMatch &match)
{
    const auto whole = match.captured();
    if (match.hasCaptured("label"))
        return {{match.captured("label"), match.captured("address")}, whole.size()};
    if (match.hasCaptured("handle"))
        return {{whole, "https://" + ServiceSites::messengerHosts().first() + '/' + whole.sliced(1)}, whole.size()};
    const auto core = bareLink(whole);
    const bool hasScheme =
        core.startsWith("http:", Qt::CaseInsensitive) || core.startsWith("https:", Qt::CaseInsensitive);
    // The length is that of the shortened link, so the marks cut off go back to the plain text.
    return {{core, hasScheme ? core : "https://" + core}, core.size()};
}

} // namespace

QList<ChatSegment> ChatLinks::segments(const QString &text)
{
    QList<ChatSegment> segments;
    qsizetype done = 0;
    const auto addPlainUpTo = [&](qsizetype end) {
        if (end > done)
            segments << ChatSegment{text.sliced(done, end - done)};
    };
    for (const auto &match : World::shared<LinkPattern>().globalMatch(text)) {
        const auto [link, length] = linkOf(match);
        // A refused match leaves done where it was, so its text joins the next plain piece.
        if (const QUrl url(link.url); !url.isValid() || url.host().isEmpty())
            continue;
        addPlainUpTo(match.capturedStart());
        segments << link;
        done = match.capturedStart() + length;
    }
    addPlainUpTo(text.size());
    return segments;
}

std::optional<QString> ChatLinks::userName(const std::optional<QString> &name)
{
    static const QRegularExpression markup(R"([\x00-\x1f\x7f<>`{}\[\]\\])");
    // \X takes a whole visible sign, so the cut at 60 never splits an accented letter or a joined
    // emoji.
    static const QRegularExpression beginning(R"(\A\X{0,60})");
    static const QRegularExpression madeUp(
        R"(@|\A(user_|light_|gift_|deleted_|guest|anonymous|apple user|google user))");
    static const QRegularExpression letter(R"(\p{L})");
    static const QRegularExpression number(R"(\p{N})");

    const auto clean = beginning.match(name.value_or("").replace(markup, " ").simplified()).captured().trimmed();
    // Letters must outnumber digits: "Anna2" passes with 4 to 1, "a12" fails. An empty or absent
    // name fails too, as 0 is not below 0.
    const bool isName = !clean.toLower().contains(madeUp) && clean.count(number) < clean.count(letter);
    return isName ? std::optional(clean) : std::nullopt;
}
