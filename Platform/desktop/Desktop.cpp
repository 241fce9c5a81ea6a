#include "Platform/desktop/Desktop.h"

#include "Platform/desktop/SystemDesktop.h"
#include "Platform/world/World.h"

Desktop &Desktop::shared()
{
    return World::shared<Desktop, SystemDesktop>();
}

bool Desktop::open(const QString &link)
{
    const QUrl url(link);
    const bool isPage = (url.scheme() == "https" || url.scheme() == "http") && !url.host().isEmpty();
    return (isPage || ownSchemes.contains(url.scheme())) && openChecked(url);
}
