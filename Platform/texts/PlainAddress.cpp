#include "Platform/texts/PlainAddress.h"

QString plainAddress(QString text)
{
    static const QRegularExpression unseen(
        R"([\x{ad}\x{61c}\x{200b}\x{200e}\x{200f}\x{202a}-\x{202e}\x{2060}-\x{2069}\x{feff}])");
    static const QRegularExpression dots(R"([\x{3002}\x{ff61}])");
    text.remove(unseen).replace(dots, ".");
    for (auto &sign : text) {
        if (sign >= u'\uff01' && sign <= u'\uff5e')
            sign = QChar(sign.unicode() - 0xfee0);
    }
    return text;
}
