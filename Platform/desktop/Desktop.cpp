#include "Platform/desktop/Desktop.h"

#include "Platform/desktop/LoopbackPage.h"
#include "Platform/desktop/SystemDesktop.h"
#include "Platform/http/WebAddress.h"
#include "Platform/world/World.h"

Desktop &Desktop::shared()
{
    return World::shared<Desktop, SystemDesktop>();
}

bool Desktop::open(const QString &link)
{
    const QUrl url(link);
    return (isWebAddress(link) || ownSchemes.contains(url.scheme())) && openChecked(url);
}

bool Desktop::openPrivately(const QString &link)
{
    // The browser may have to start first, or to be chosen.
    constexpr auto patience = 300s;
    if (!isWebAddress(link))
        return false;
    if (!page_)
        page_ = std::make_shared<LoopbackPage>();
    pageEnd_ = Clock::shared().after(patience, [this] { page_.reset(); });
    return open(page_->leadingTo(link));
}

bool Desktop::writeMail(const QString &link)
{
    // The query can name files to attach.
    const auto url = QUrl(link).adjusted(QUrl::RemoveQuery | QUrl::RemoveFragment);
    return url.scheme() == "mailto" && url.path().contains('@') && !url.path().contains('?') && openChecked(url);
}
