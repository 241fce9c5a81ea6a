/*
 * Shows the icon of one site, or says what to show while there is none. setSource() asks the
 * shared SiteIconStore for it, and follow() copies the store's state, at once and again at each of
 * its signals. Initial and tint come from the name alone.
 */
#include "TAVIONE/bypass/SiteIcon.h"

#include "TAVIUIKit/display/Raster.h"

SiteIcon::SiteIcon()
{
    connect(&SiteIconStore::shared(), &SiteIconStore::changed, this, &SiteIcon::follow);
}

void SiteIcon::setSource(const SiteIconSource &source)
{
    if (std::exchange(source_, source) == source)
        return;
    // Asked for before follow(), which then reads the state that the request has left.
    request();
    follow();
    Q_EMIT changed();
}

void SiteIcon::request() const
{
    SiteIconStore::shared().request(source_);
}

void SiteIcon::follow()
{
    const auto old = std::exchange(state_, SiteIconStore::shared().state(source_));
    // The store's signal names no site, so each icon must find out whether its own state changed.
    // Comparing cache keys spares comparing pixels.
    if (old.image.cacheKey() == state_.image.cacheKey() && old.isLoading == state_.isLoading)
        return;
    update();
    Q_EMIT changed();
}

SiteIcon::Look SiteIcon::look() const
{
    if (source_ == SiteIconSource())
        return Globe;
    return !state_.image.isNull() ? Picture : state_.isLoading ? Loading : Initial;
}

QString SiteIcon::name() const
{
    const auto name = source_.domain.toLower();
    return name.startsWith("www.") ? name.sliced(4) : name;
}

QString SiteIcon::initial() const
{
    // Matches a whole character as it is seen, so a letter keeps its combining accent.
    static const QRegularExpression character("\\X");
    return name().isEmpty() ? "?" : character.match(name()).captured().toUpper();
}

QColor SiteIcon::tint() const
{
    constexpr QRgb colors[] = {0x5e5ce6, 0x0a84ff, 0x30b0c7, 0x34c759, 0xff9f0a, 0xff6482, 0xbf5af2, 0x8e8e93};
    return colors[fnv1a64(name()) % std::size(colors)];
}

void SiteIcon::paint(QPainter *painter)
{
    paintRounded(*painter, *this, state_.image, radius_);
}
