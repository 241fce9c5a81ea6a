#include "TAVIONE/legal/PlainHTML.h"

namespace {

constexpr auto anyCase = QRegularExpression::CaseInsensitiveOption;

/// Those that are kept, with their quotes closed whatever they hold.
QString attributesOf(const QString &tag, const QString &written)
{
    static const QRegularExpression link(R"(\shref\s*=\s*["']?\s*((?:https?://|mailto:)[^"\s]*?)'?(?:["\s]|\z))",
                                         anyCase);
    static const QRegularExpression span(R"(\s(colspan|rowspan)\s*=\s*["']?(\d\d?)\b)", anyCase);
    if (tag == "table")
        return R"( width="100%" cellspacing="0")";
    if (const auto found = link.match(written); tag == "a" && found.hasMatch())
        return QString(R"( href="%1")").arg(found.captured(1));
    QString spans;
    for (auto all = span.globalMatch(written); (tag == "td" || tag == "th") && all.hasNext();) {
        const auto found = all.next();
        spans += QString(R"( %1="%2")").arg(found.captured(1), found.captured(2));
    }
    return spans;
}

/// Writes the tags that are kept, well nested and not too deep: each table within a table doubles the time of a layout.
class Tags {
public:
    QString rewritten(const QString &name, bool closes, const QString &attributes)
    {
        static const QStringList kept =
            QString("a b blockquote br code dd div dl dt em h1 h2 h3 h4 h5 h6 hr i li ol p pre s "
                    "strong sub sup table tbody td tfoot th thead tr u ul")
                .split(' ');
        static const QStringList blocks{"address", "article", "aside", "footer", "header", "main", "section"};
        const auto tag = blocks.contains(name) ? "div" : name;
        if (!kept.contains(tag))
            return {};
        return closes ? close(tag) : open(tag, attributes);
    }

private:
    QString open(const QString &tag, const QString &attributes)
    {
        constexpr qsizetype deepest = 64, deepestTable = 3;
        static const QStringList endsAtNext{"dd", "dt", "li", "p", "td", "th", "tr"};
        if (tag == "br" || tag == "hr")
            return '<' + tag + '>';
        const auto container = std::max(
            {open_.lastIndexOf("dl"), open_.lastIndexOf("ol"), open_.lastIndexOf("table"), open_.lastIndexOf("ul")});
        const bool follows = endsAtNext.contains(tag) && open_.lastIndexOf(tag) > container;
        const auto before = follows ? close(tag) : QString();
        if (open_.size() >= deepest || (tag == "table" && open_.count(tag) >= deepestTable))
            return before;
        open_ << tag;
        return before + '<' + tag + attributesOf(tag, attributes) + '>';
    }

    /// With all that is open within it.
    QString close(const QString &tag)
    {
        QString ends;
        for (const auto depth = open_.lastIndexOf(tag); depth >= 0 && open_.size() > depth;)
            ends += "</" + open_.takeLast() + '>';
        return ends;
    }

    QStringList open_;
};

} // namespace

QString plainHTML(const QString &html)
{
    // A comment, an element whose content is no text, a declaration, a tag, or a bracket that opens none of these.
    static const QRegularExpression markup(R"(<!--.*?(?:-->|\z)|<(script|style|title|svg)\b.*?(?:</\1\s*>|\z)|)"
                                           R"(<[!?][^<>]*+>|<(/?)([a-z][a-z0-9]*+)([^<>]*+)>|<)",
                                           anyCase | QRegularExpression::DotMatchesEverythingOption);
    Tags tags;
    QString plain;
    qsizetype done = 0;
    for (auto all = markup.globalMatch(html); all.hasNext();) {
        const auto found = all.next();
        plain += QStringView(html).sliced(done, found.capturedStart() - done);
        plain += found.capturedLength() == 1
            ? "&lt;"
            : tags.rewritten(found.captured(3).toLower(), found.capturedLength(2) > 0, found.captured(4));
        done = found.capturedEnd();
    }
    // The expression gives up on some texts.
    return plain + html.sliced(done).replace('<', "&lt;");
}
