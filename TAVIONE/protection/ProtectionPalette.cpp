#include "TAVIONE/protection/ProtectionPalette.h"

ProtectionPalette::ProtectionPalette(QObject *object)
    : QObject(object), theme_(static_cast<const Theme &>(*qmlAttachedPropertiesObject<Theme>(object)))
{
    connect(&theme_, &Theme::changed, this, &ProtectionPalette::changed);
}
