/*
 * Builds the title word by word, with underscores taken as spaces.
 */
#include "TAVIONE/configurations/DisplayTitle.h"

#include "TAVICore/brand/BrandNames.h"

QString displayTitle(const QString &typeName)
{
    auto words = QString(typeName).replace('_', ' ').split(' ', Qt::SkipEmptyParts);
    // No word is empty here, as sliced(1) requires.
    for (auto &word : words)
        word = word.left(1).toUpper() + word.sliced(1).toLower();
    return words.isEmpty() ? brandTitle() : words.join(' ');
}
