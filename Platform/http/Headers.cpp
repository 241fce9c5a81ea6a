#include "Platform/http/Headers.h"

#include "Platform/http/URLError.h"

static void refuseBreaks(const QString &name, const QString &value)
{
    const auto breaks = [](QChar c) { return c == '\r' || c == '\n' || c.isNull(); };
    if (name.isEmpty() || name.contains(':') || std::ranges::any_of(name, breaks) || std::ranges::any_of(value, breaks))
        throw URLError(URLError::Other, "A header field is malformed: " + name.simplified());
}

void Headers::set(const QString &name, const QString &value)
{
    refuseBreaks(name, value);
    const auto same = [&](const Field &field) { return !field.name.compare(name, Qt::CaseInsensitive); };
    const auto first = std::ranges::find_if(fields_, same);
    if (first == fields_.end()) {
        fields_ << Field{name, value};
        return;
    }
    *first = {name, value};
    fields_.erase(std::remove_if(first + 1, fields_.end(), same), fields_.end());
}

void Headers::add(const QString &name, const QString &value)
{
    refuseBreaks(name, value);
    fields_ << Field{name, value};
}

QString Headers::value(const QString &name) const
{
    QString joined;
    for (const auto &field : fields_) {
        if (!field.name.compare(name, Qt::CaseInsensitive))
            joined = joined.isNull() ? field.value : joined + ", " + field.value;
    }
    return joined;
}
