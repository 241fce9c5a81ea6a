#include "TAVIUIKit/text/DesktopServices.h"

#include "Platform/desktop/Desktop.h"
#include "Platform/desktop/X11.h"

#include <QQuickWindow>

void DesktopServices::open(const QString &link)
{
    Desktop::shared().open(link);
}

void DesktopServices::openPrivately(const QString &link)
{
    Desktop::shared().openPrivately(link);
}

void DesktopServices::copy(const QString &text)
{
    Desktop::shared().copy(text);
}

QSize DesktopServices::roomFor(const QQuickItem *item)
{
    constexpr int frame = 40;
    return X11::freeArea(*item->window()->screen()).size() - QSize(0, frame);
}
