#include "TAVICore/language/Formatting.h"

#include "Platform/texts/Format.h"

QString formatDuration(double seconds)
{
    const auto whole = qint64(seconds);
    if (whole < 3600)
        return formatted(u"%02d:%02d", whole / 60, whole % 60);
    return formatted(u"%02d:%02d:%02d", whole / 3600, whole / 60 % 60, whole % 60);
}

QString formatShortDuration(double seconds)
{
    const auto whole = qint64(seconds);
    if (whole < 60)
        return formatted(u"%ds", whole);
    if (whole < 3600)
        return formatted(u"%dm", whole / 60);
    return formatted(u"%dh %dm", whole / 3600, whole / 60 % 60);
}

bool isValidEmail(const QString &text)
{
    static const QRegularExpression address(R"(\A[A-Z0-9a-z._%+-]+@[A-Za-z0-9.-]+\.[A-Za-z]{2,64}\z)");
    return address.match(text).hasMatch();
}
