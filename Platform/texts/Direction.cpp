#include "Platform/texts/Direction.h"

Qt::LayoutDirection directionOf(const QString &language)
{
    return QLocale(language).textDirection();
}

QString directed(const QString &text, const QString &language)
{
    // A text with neither such a letter nor a place for one, like "example.com" or "%d/%d", runs from the left.
    static const QRegularExpression ownScript(R"(\p{Arabic}|%(\d\$)?@)");
    const bool needsMark =
        directionOf(language) == Qt::RightToLeft && !text.isRightToLeft() && text.contains(ownScript);
    return needsMark ? u'\u200f' + text : text;
}

QString isolated(const QString &text, const QString &language)
{
    const bool needsMarks = !text.isEmpty() && !language.isEmpty() && directionOf(language) == Qt::RightToLeft;
    return needsMarks ? u'\u2068' + text + u'\u2069' : text;
}
