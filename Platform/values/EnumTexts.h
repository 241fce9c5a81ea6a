#pragma once

/// Enumerations whose values have a text of their own, in formats, logs and events. The texts stand in
/// the order of the values:
///
///     enum class Verdict { reachable, unreachable, noNetwork };
///     const QStringList &textsOf(Verdict);
///
///     const QStringList &textsOf(Verdict)
///     {
///         static const QStringList texts{"reachable", "unreachable", "no_network"};
///         return texts;
///     }
template <class E>
concept EnumWithTexts = std::is_enum_v<E> && requires(E value) {
    { textsOf(value) } -> std::same_as<const QStringList &>;
};

template <EnumWithTexts E> QString textOf(E value)
{
    return textsOf(value).at(qsizetype(value));
}

template <EnumWithTexts E> std::optional<E> fromText(const QString &text)
{
    const auto index = textsOf(E()).indexOf(text);
    return index < 0 ? std::nullopt : std::optional(E(index));
}
