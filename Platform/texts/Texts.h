#pragma once

#include "Platform/texts/Direction.h"
#include "Platform/texts/Format.h"
#include "Platform/values/Published.h"

class QJSEngine;

/// The texts of the interface, in the language in use. There is one table a language, in Texts/: English
/// has every text, another language's gaps show the English one, and a key that English lacks shows itself.
class Texts {
public:
    using Table = QHash<QString, QString>;

    explicit Texts(QString folder = ":/texts") : folder_(std::move(folder)) {}
    static Texts &shared();

    /// What is shown follows this. The person's choice is LocalizationManager's, which sets it.
    Published<QString> language{"en"};

    /// Whether the language has a table.
    bool speaks(const QString &language) const { return !table(language).isEmpty(); }
    /// The side from which the language in use is read.
    Qt::LayoutDirection direction() const { return directionOf(language); }
    QString text(const QString &key) const;
    /// The form of the text that the language uses with this number.
    QString text(const QString &key, qint64 count) const;

    /// Gives the markup `localized(key, arguments…)`, `localizedCount(key, count)`, `numberText(number)` and
    /// `listText(items)`, to be used as in C++. Bindings that call them follow the language:
    ///
    ///     Label { text: localized("sign_in") }
    static void offerTo(QJSEngine &engine);

    /// Reads lines of "key = text" or, for plural forms, "key[one] = text".
    static Table read(const QByteArray &lines);

private:
    const Table &table(const QString &language) const;

    QString folder_;
    mutable QHash<QString, Table> tables_;
};

/// The text of a key, its places filled with the arguments.
template <class... Arguments> QString localized(const QString &key, const Arguments &...arguments)
{
    const auto &texts = Texts::shared();
    if constexpr (sizeof...(arguments) == 0)
        return texts.text(key);
    else
        return formatted(texts.text(key), std::array{FormatArgument(arguments)...}, texts.language);
}

/// The text of a key in the form for this count, and filled with it: "1 device", "1,200 devices". The count is the
/// text's first argument, and others may follow it.
template <class... Arguments> QString localizedCount(const QString &key, qint64 count, const Arguments &...others)
{
    const auto &texts = Texts::shared();
    return formatted(texts.text(key, count), std::array{FormatArgument(count), FormatArgument(others)...},
                     texts.language);
}

/// Marks a key that is looked up elsewhere, so that the check of the texts sees that it is used.
constexpr const char *textKey(const char *key)
{
    return key;
}
