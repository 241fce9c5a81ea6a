#pragma once

/// What a format's place is filled with: a text, a whole number or a floating one.
class FormatArgument {
public:
    FormatArgument(bool value) : value_(QString(value ? "true" : "false")) {}
    FormatArgument(std::integral auto value) : value_(qint64(value)) {}
    FormatArgument(std::floating_point auto value) : value_(double(value)) {}
    FormatArgument(const char *value) : value_(QString::fromUtf8(value)) {}
    FormatArgument(QString value) : value_(std::move(value)) {}
    FormatArgument(const QByteArray &value) : value_(QString::fromUtf8(value)) {}
    FormatArgument(const QStringList &value) : value_(value.join(", ")) {}
    FormatArgument(const std::exception_ptr &error);

    using Value = std::variant<QString, qint64, double>;
    const Value &value() const { return value_; }

private:
    Value value_;
};

/// Fills the places of a format: "%@" or "%s" for a text, "%d" or "%ld", "%02d", "%.1f", "%%", and "%2$@"
/// for the second argument. An argument is printed as what it is, whatever its place says; a place without
/// an argument stays as it stands. Numbers are written the way of the language, or plainly without one.
QString formatted(QStringView format, std::span<const FormatArgument> arguments, const QString &language = {});

template <class... Arguments>
    requires(std::constructible_from<FormatArgument, const Arguments &> && ...)
QString formatted(QStringView format, const Arguments &...arguments)
{
    return formatted(format, std::array<FormatArgument, sizeof...(arguments)>{FormatArgument(arguments)...});
}
