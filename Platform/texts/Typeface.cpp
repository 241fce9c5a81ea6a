#include "Platform/texts/Typeface.h"

#include <QFont>
#include <QGuiApplication>

void useInterfaceTypeface()
{
    // Left to itself the system takes the first font that has a letter: Japanese shapes for Chinese, for example. No
    // two of our languages share one of these scripts, so one list serves them all, and the picker that names them all.
    // The Arabic font for interfaces has lines as high as ours; the ordinary one takes nearly twice the room.
    for (const auto *family : {"Inter", "JetBrains Mono"}) {
        QFont::insertSubstitutions(family,
                                   {"Noto Sans Arabic UI", "Noto Sans Arabic", "Noto Sans Armenian",
                                    "Noto Sans Bengali", "Noto Color Emoji", "Noto Sans CJK SC"});
    }
    QFont font("Inter");
    font.setPixelSize(13);
    font.setHintingPreference(QFont::PreferNoHinting);
    QGuiApplication::setFont(font);
}
