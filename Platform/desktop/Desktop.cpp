#include "Platform/desktop/Desktop.h"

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

bool Desktop::writeMail(const QString &link)
{
    // The query can name files to attach.
    const auto url = QUrl(link).adjusted(QUrl::RemoveQuery | QUrl::RemoveFragment);
    return url.scheme() == "mailto" && url.path().contains('@') && !url.path().contains('?') && openChecked(url);
}
