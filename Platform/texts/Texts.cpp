#include "Platform/texts/Texts.h"

#include "Platform/files/Files.h"
#include "Platform/process/Program.h"
#include "Platform/world/World.h"

#include <unicode/plurrule.h>

namespace {

QString pluralForm(qint64 count, const QString &language)
{
    UErrorCode status = U_ZERO_ERROR;
    const std::unique_ptr<icu::PluralRules> rules(
        icu::PluralRules::forLocale(icu::Locale::forLanguageTag(language.toStdString(), status), status));
    std::string form;
    return U_FAILURE(status) ? "other" : QString::fromStdString(rules->select(double(count)).toUTF8String(form));
}

} // namespace

Texts &Texts::shared()
{
    return World::shared<Texts>();
}

QString Texts::text(const QString &key) const
{
    for (const auto &tried : {language.get(), QString("en")}) {
        const auto &known = table(tried);
        if (const auto found = known.constFind(key); found != known.cend())
            return *found;
    }
    return key;
}

QString Texts::text(const QString &key, qint64 count) const
{
    for (const auto &tried : {language.get(), QString("en")}) {
        const auto &known = table(tried);
        for (const auto &form : {pluralForm(count, tried), QString("other")}) {
            if (const auto found = known.constFind(key + u'[' + form + u']'); found != known.cend())
                return *found;
        }
    }
    return text(key);
}

const Texts::Table &Texts::table(const QString &language) const
{
    auto known = tables_.find(language);
    if (known == tables_.end()) {
        const auto lines = Files::read(folder_ + u'/' + language.section(u'-', 0, 0) + ".properties");
        known = tables_.insert(language, read(lines.value_or(QByteArray())));
        // Every table calls the product by the same name, for which a brand may have one of its own.
        const auto &brand = Program::shared().name;
        const auto product = brand.isEmpty() ? brand : known->value("app_name");
        for (auto &text : *known)
            text = directed(product.isEmpty() ? text : text.replace(product, brand), language);
    }
    return *known;
}

Texts::Table Texts::read(const QByteArray &lines)
{
    Table table;
    for (const auto &line : QString::fromUtf8(lines).split(u'\n')) {
        const auto equals = line.indexOf(u'=');
        if (equals > 0 && !line.startsWith(u'#'))
            table.insert(line.first(equals).trimmed(), line.sliced(equals + 1).trimmed().replace("\\n", "\n"));
    }
    return table;
}
