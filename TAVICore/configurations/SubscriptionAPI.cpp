/*
 * Fetches a list of tunnel configurations and picks out its links and its name. load() makes the
 * request and turns a failed transfer or a status other than 200 into an APIError; the body must
 * then pass checks of size, encoding and kind before it is split into lines. The name is found
 * last, since it may have to be derived from the links. No list is kept between calls.
 */
#include "TAVICore/configurations/SubscriptionAPI.h"

#include "Platform/log/LogRedaction.h"
#include "TAVICore/api/Requests.h"
#include "TAVICore/brand/BrandInfo.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/tunnel/ConfigLink.h"

#include <QTextBoundaryFinder>

/// What the names of all configurations begin with.
static QString commonName(QStringList names)
{
    // Once sorted, the beginning that the first and last names share is shared by all between
    // them, so one comparison does. "Tokyo-1", "Tokyo-2" and "Tokyo-3" share "Tokyo-", which ends
    // up as "Tokyo". The list must not be empty.
    names.sort();
    const auto &first = names.first();
    const auto &last = names.last();
    auto length = std::ranges::mismatch(first, last).in1 - first.begin();
    // Half a flag is none.
    QTextBoundaryFinder characters(QTextBoundaryFinder::Grapheme, first);
    // The length counts UTF-16 units. The flags of Germany and Denmark take four units each and
    // share three, so the cut falls back from 3 to 0.
    characters.setPosition(length);
    if (!characters.isAtBoundary())
        length = characters.toPreviousBoundary();
    auto name = first.left(length).trimmed();
    while (name.endsWith('-') || name.endsWith('|'))
        name.chop(1);
    // Trims again for the space before a chopped sign: "Japan |" has become "Japan ".
    return name.trimmed();
}

/// The name of a list of configurations: the server's, or else what the configurations' own have in common.
static std::optional<QString> nameOf(const Headers &headers, const QStringList &configs)
{
    // Only a null title is passed over; one that is there but empty is taken as the name.
    if (const auto title = headers.value("profile-title"); !title.isNull())
        return title;
    static const QRegularExpression fileName("filename=\"([^\"]*)\"");
    if (const auto found = fileName.match(headers.value("Content-Disposition")); found.hasMatch())
        return found.captured(1).remove(".txt");
    // Reads up to the next semicolon: "name=Home; total=5" gives "Home".
    static const QRegularExpression name("name=([^;]*)");
    if (const auto found = name.match(headers.value("subscription-userinfo")); found.hasMatch())
        return found.captured(1);

    QStringList names;
    for (const auto &config : configs) {
        if (const auto hash = config.lastIndexOf('#'); hash >= 0)
            names << percentDecoded(config.sliced(hash + 1));
    }
    // A single name is taken whole, without the trimming of spaces and separators that a common
    // beginning gets.
    if (names.size() == 1)
        return names.first();
    const auto common = names.isEmpty() ? QString() : commonName(names);
    return common.isEmpty() ? std::nullopt : std::optional(common);
}

static APIError undecodable(const char *reason)
{
    return APIError::decodingError(std::make_exception_ptr(std::runtime_error(reason)));
}

/// The list may be anybody's: neither the token nor a word on the device goes there.
static Task<Response> load(QString url)
{
    Request request{.url = url, .cachePolicy = CachePolicy::IgnoreAll};
    request.headers.set("Pragma", "no-cache");
    request.headers.set("Accept", "text/plain");
    BrandInfo::stampAppBundle(request);
    // The path of an address can hold a token, see SubscriptionStore::extractConfigToken(), hence
    // the redaction.
    AppLogger::api.info("Fetching subscription configs from: %s", LogRedaction::url(url));
    Response response;
    try {
        response = co_await APIClient::shared().transmit(request);
    } catch (...) {
        // Callers learn only that the network failed; the cause is left in the log.
        AppLogger::api.error("Subscription URL network error: %@", std::current_exception());
        throw APIError::networkError();
    }
    AppLogger::api.info("Subscription URL response: HTTP %ld, %ld bytes", response.status, response.body.size());
    if (response.status == 200)
        co_return response;
    AppLogger::api.error("Subscription URL returned HTTP %ld", response.status);
    throw APIError::httpError(response.status);
}

Task<SubscriptionConfigs> api::fetchSubscriptionConfigsWithName(QString url)
{
    // Refused before a request is made. "example.com/list" fails here, because without a scheme it
    // is all path and has no host.
    if (const QUrl address(url, QUrl::StrictMode); !address.isValid() || address.host().isEmpty())
        throw APIError(APIError::InvalidURL);
    const auto response = co_await load(url);

    // 4 MiB, or 4194304 bytes; a list of exactly that size still passes.
    constexpr qsizetype largestList = 4 << 20;
    if (response.body.size() > largestList)
        throw undecodable("The list is too large");
    // Stateless makes a character cut off at the end an error, instead of keeping it for a next
    // piece.
    QStringDecoder utf8(QStringDecoder::Utf8, QStringDecoder::Flag::Stateless);
    // The type must be QString and not auto: the decoding happens in this conversion, and
    // hasError() has nothing to tell before it.
    const QString list = utf8(response.body);
    if (utf8.hasError())
        throw undecodable("Failed to decode config as UTF-8");
    // A page sent with status 200 would otherwise pass for a list without links.
    static const QRegularExpression page("^\\s*<(!DOCTYPE|html|HTML)");
    if (page.match(list).hasMatch()) {
        AppLogger::api.error("Subscription URL returned HTML instead of configs");
        throw undecodable("Server returned HTML instead of VPN configs. Please try again.");
    }

    SubscriptionConfigs subscription;
    // In a pattern \v is any vertical white space, so CR and LF both split, and the pair leaves an
    // empty line between.
    static const QRegularExpression lineBreak(R"(\v)");
    for (const auto &line : list.split(lineBreak)) {
        // Lines that aren't links are skipped silently. A list without any link is no error and
        // gives empty configs, which SubscriptionStore::refresh() checks for.
        if (const auto config = line.trimmed(); isConfigLink(config))
            subscription.configs << config;
    }
    subscription.name = nameOf(response.headers, subscription.configs);
    const auto servedGroup = response.headers.value("X-TAVI-Served-Group");
    subscription.servedGroup = servedGroup.isNull() ? std::nullopt : std::optional(servedGroup);
    AppLogger::api.info("Loaded %d configs from subscription URL", subscription.configs.size());
    co_return subscription;
}

Task<QStringList> api::fetchSubscriptionConfigs(QString url)
{
    co_return (co_await fetchSubscriptionConfigsWithName(url)).configs;
}
