/*
 * Reads the bundled licence texts in the constructor and cuts them into passages for a list,
 * libraries first and the common licences after them.
 */
#include "TAVIONE/legal/AcknowledgementsModel.h"

#include "Platform/files/Files.h"

AcknowledgementsModel::AcknowledgementsModel()
{
    constexpr qsizetype linesEach = 40;
    for (const QDir &folder : {QDir(":/licenses/libraries"), QDir(":/licenses/common")}) {
        for (const auto &title : folder.entryList(QDir::Files, QDir::IgnoreCase)) {
            const auto content = Files::read(folder.filePath(title)).value_or(QByteArray());
            const auto lines = QString::fromUtf8(content.trimmed()).remove('\f').split('\n');
            // A text of 95 lines gives passages of 40, 40 and 15 lines, the first with the title;
            // an empty or unreadable file still gives one passage, with its title alone.
            for (qsizetype line = 0; line < lines.size(); line += linesEach)
                passages << LicencePassage{line == 0 ? title : QString(), lines.mid(line, linesEach).join('\n')};
        }
    }
}
