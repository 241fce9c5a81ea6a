#include "TAVIUIKit/text/DesktopServices.h"

#include "Platform/desktop/Desktop.h"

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
