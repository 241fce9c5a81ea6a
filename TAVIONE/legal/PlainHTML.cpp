#include "TAVIONE/legal/PlainHTML.h"

namespace {

constexpr auto anyCase = QRegularExpression::CaseInsensitiveOption;

bool isCell(const QString &tag)
{
    return tag == "td" || tag == "th";
}

int spanOf(const QString &kind, const QString &written)
{
    static const QRegularExpression span(R"(\s(colspan|rowspan)\s*=\s*["']?(\d\d?)\b)", anyCase);
    for (auto all = span.globalMatch(written); all.hasNext();) {
        if (const auto found = all.next(); found.captured(1).toLower() == kind)
            return std::max(1, found.captured(2).toInt());
    }
    return 1;
}

/// The attributes that are kept, with their quotes closed whatever they hold.
QString attributesOf(const QString &tag, const QString &written)
{
    static const QRegularExpression link(R"(\shref\s*=\s*["']?\s*((?:https?://|mailto:)[^"\s]*?)'?(?:["\s]|\z))",
                                         anyCase);
    if (tag == "table")
        return R"( width="100%" cellspacing="0")";
    if (const auto found = link.match(written); tag == "a" && found.hasMatch())
        return QString(R"( href="%1")").arg(found.captured(1));
    QString spans;
    for (const QString kind : {"colspan", "rowspan"}) {
        if (const int span = isCell(tag) ? spanOf(kind, written) : 1; span > 1)
            spans += QString(R"( %1="%2")").arg(kind, QString::number(span));
    }
    return spans;
}

/// The grid that a table is laid out on, in which a cell that is spanned or missing costs as much as any other.
class Grid {
public:
    qsizetype cells() const { return std::max(row_, lastRow_) * columns_; }
    void addRow()
    {
        ++row_;
        takenUntil_.removeIf([this](qsizetype last) { return last < row_; });
    }
    void addCell(int columnSpan, int rowSpan)
    {
        takenUntil_ << QList<qsizetype>(columnSpan, row_ + rowSpan - 1);
        columns_ = std::max(columns_, takenUntil_.size());
        lastRow_ = std::max(lastRow_, row_ + rowSpan - 1);
    }

private:
    qsizetype row_ = 0;
    qsizetype lastRow_ = 0;
    qsizetype columns_ = 1;
    /// For each column that is taken in this row, the last row of its cell.
    QList<qsizetype> takenUntil_;
};

/// Writes the tags that are kept, well nested and not too deep: each table within a table doubles the time of a layout.
/// Tables that have too many cells between them go on as lines of text.
class Tags {
public:
    QString rewritten(const QString &name, bool closes, const QString &attributes)
    {
        // Without a table's sections, at each of which Qt would begin a row that isn't counted.
        static const QStringList kept =
            QString("a b blockquote br code dd div dl dt em h1 h2 h3 h4 h5 h6 hr i li ol p pre s "
                    "strong sub sup table td th tr u ul")
                .split(' ');
        static const QStringList blocks{"address", "article", "aside", "footer", "header", "main", "section"};
        const auto tag = blocks.contains(name) ? "div" : name;
        if (!kept.contains(tag))
            return {};
        if (closes)
            return close(tag);
        return tag == "tr" || isCell(tag) ? openInTable(tag, attributes) : open(tag, attributes);
    }

private:
    QString openInTable(const QString &tag, const QString &attributes)
    {
        constexpr qsizetype mostCells = 5000;
        // Qt would make up a table for these, and a row for a cell.
        if (grids_.isEmpty())
            return tag == "tr" ? "<br>" : " ";
        const bool lacksRow = isCell(tag) && open_.lastIndexOf("tr") < open_.lastIndexOf("table");
        auto &grid = grids_.last();
        cells_ -= grid.cells();
        if (tag == "tr" || lacksRow)
            grid.addRow();
        if (isCell(tag))
            grid.addCell(spanOf("colspan", attributes), spanOf("rowspan", attributes));
        cells_ += grid.cells();
        if (cells_ > mostCells)
            return close("table");
        const auto row = lacksRow ? open("tr", {}) : QString();
        return row + open(tag, attributes);
    }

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
        grids_.resize(open_.count("table"));
        return before + '<' + tag + attributesOf(tag, attributes) + '>';
    }

    /// Closes the tag, and all that is open within it.
    QString close(const QString &tag)
    {
        QString ends;
        for (const auto depth = open_.lastIndexOf(tag); depth >= 0 && open_.size() > depth;)
            ends += "</" + open_.takeLast() + '>';
        grids_.resize(open_.count("table"));
        return ends;
    }

    QStringList open_;
    /// The grids of the tables that are open.
    QList<Grid> grids_;
    qsizetype cells_ = 0;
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
