/*
 * Finds a picture for a host by reading its home page over HTTPS, trying the icons declared there
 * and then /favicon.ico, and redrawing the first usable one as a square PNG. Both page and
 * pictures come through fetch(), which limits time, size and redirects. Parsing and drawing run in
 * the background, and a failure at any step only leads on to the next candidate or to an empty
 * result.
 */
#include "TAVIONE/bypass/OwnSiteIconFetcher.h"

#include "Platform/http/PublicWeb.h"
#include "Platform/tasks/Background.h"
#include "TAVIUIKit/display/Raster.h"

#include <QBuffer>
#include <QPainter>

namespace {

constexpr qsizetype mostBytes = 256 << 10;
constexpr int mostRedirects = 3;
constexpr int mostCandidates = 4;
constexpr int mostTags = 200;

struct Fetched {
    QUrl url;
    /// Empty after a failure; at most `mostBytes`, where a longer one was cut.
    QByteArray body;
};

Task<Fetched> fetch(QUrl url, QString accept)
{
    // The first request and three redirects make four requests at most, each with its own time
    // limit.
    for (int redirects = 0; redirects <= mostRedirects; ++redirects) {
        Request request{.url = url.toString(QUrl::FullyEncoded), .timeLimit = 5s};
        request.headers.set("Accept", accept);
        const auto answer = (co_await PublicWeb::send(request, mostBytes)).value_or(Response());
        // A length that is missing or not a number reads as 0 and passes here; the limit given to
        // send() still cuts the body.
        if (answer.status / 100 == 2 && answer.headers.value("Content-Length").toLongLong() <= mostBytes)
            co_return Fetched{url, answer.body};
        const auto location = answer.headers.value("Location");
        if (answer.status / 100 != 3 || location.isEmpty())
            break;
        // Location may be relative: "/a.png" is resolved against the present address. The last
        // address is returned too, since the page's own links start from there.
        url = url.resolved(QUrl(location));
    }
    co_return Fetched();
}

QString textOf(const QByteArray &page)
{
    QStringDecoder utf8(QStringDecoder::Utf8);
    const QString text = utf8(page);
    // Latin-1 has a character for each byte, so this can't fail, and tags in ASCII stay readable.
    return utf8.hasError() ? QString::fromLatin1(page) : text;
}

QString attribute(const QString &name, const QString &tag)
{
    // The lookbehind demands a whole name, so "data-href" is not taken for "href". The branches
    // share one group number, so the value is group 2 whichever quotes it has, or none.
    static const QRegularExpression form(R"x((?<![\w-])([\w-]++)\s*+=\s*+(?|"([^"]*)"|'([^']*)'|([^\s>]+)))x");
    for (const auto &match : form.globalMatch(tag)) {
        if (match.capturedView(1).compare(name, Qt::CaseInsensitive) == 0)
            return match.captured(2).replace("&amp;", "&");
    }
    return {};
}

/// PNG, JPEG or ICO.
bool hasImageSignature(const QByteArray &data)
{
    // The ICO mark begins with a zero byte, so its length must be given; as a plain literal it
    // would be empty, and all data starts with that.
    return data.startsWith("\x89PNG") || data.startsWith("\xff\xd8\xff") || data.startsWith(QByteArray("\0\0\1\0", 4));
}

} // namespace

Task<QByteArray> OwnSiteIconFetcher::fetchIcon(QString host)
{
    const QUrl home("https://" + host + '/');
    const auto page = co_await fetch(home, "text/html");
    // A page that failed has an empty body and yields no links, which leaves /favicon.ico.
    auto candidates = co_await runInBackground([page] { return iconLinks(textOf(page.body), page.url); });
    candidates << home.resolved(QUrl("/favicon.ico"));
    // Repeats are skipped but use up a turn. /favicon.ico comes last, so it is tried only if the
    // page gave at most three links.
    for (qsizetype i = 0; i < std::min<qsizetype>(candidates.size(), mostCandidates); ++i) {
        if (candidates.indexOf(candidates[i]) < i)
            continue;
        const auto image = co_await fetch(candidates[i], "image/png,image/x-icon,image/vnd.microsoft.icon,image/jpeg");
        // A body of exactly the limit may have been cut, so it counts as too long.
        if (image.body.size() == mostBytes || !hasImageSignature(image.body))
            continue;
        if (const auto png = co_await runInBackground([image] { return normalizedPNG(image.body); }); !png.isEmpty())
            co_return png;
    }
    co_return QByteArray();
}

QList<QUrl> OwnSiteIconFetcher::iconLinks(const QString &html, const QUrl &base)
{
    static const QRegularExpression link("<link\\b[^<>]*+>", QRegularExpression::CaseInsensitiveOption);
    QList<QUrl> large, others;
    auto tags = link.globalMatch(html);
    for (int count = 0; count < mostTags && tags.hasNext(); ++count) {
        const auto tag = tags.next().captured();
        const auto rel = attribute("rel", tag).toLower(), href = attribute("href", tag).trimmed();
        const auto url = base.resolved(QUrl(href));
        // Drawings would only waste turns, as hasImageSignature() turns them down.
        const bool isDrawing = rel.contains("mask-icon") || attribute("type", tag).contains("svg", Qt::CaseInsensitive)
            || url.path().endsWith(".svg", Qt::CaseInsensitive);
        if (rel.contains("icon") && !href.isEmpty() && !isDrawing && PublicWeb::isAllowed(url))
            (rel.contains("apple-touch-icon") ? large : others) << url;
    }
    return large + others;
}

QByteArray OwnSiteIconFetcher::normalizedPNG(const QByteArray &image)
{
    const auto picture = readRaster(image, side);
    if (picture.isNull())
        return {};
    const auto fitted = picture.scaled(side, side, Qt::KeepAspectRatio, Qt::SmoothTransformation);
    QImage square(side, side, QImage::Format_ARGB32_Premultiplied);
    // A new QImage holds undefined pixels, and the margins are not painted over.
    square.fill(Qt::transparent);
    // A picture of 64 by 32 is scaled to 128 by 64 and drawn at 0, 32. The painter is a temporary,
    // so it has finished before the square is saved.
    QPainter(&square).drawImage((side - fitted.width()) / 2, (side - fitted.height()) / 2, fitted);
    QBuffer png;
    square.save(&png, "PNG");
    return png.data();
}
