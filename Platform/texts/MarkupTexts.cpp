#include "Platform/texts/Texts.h"
#include "Platform/texts/Wording.h"

#include <QJSEngine>

namespace {

/// What the markup's functions call. They read `language` first, which makes a binding depend on it.
class MarkupTexts : public QObject {
    Q_OBJECT
    Q_PROPERTY(QString language READ language NOTIFY languageChanged)

public:
    explicit MarkupTexts(QObject *parent)
        : QObject(parent),
          follow_(Texts::shared().language.observe([this](const QString &) { Q_EMIT languageChanged(); },
                                                   Published<QString>::SkipFirst))
    {
    }
    QString language() const { return Texts::shared().language; }

    Q_INVOKABLE QString text(const QString &key, const QVariantList &arguments) const
    {
        std::vector<FormatArgument> filling;
        for (const auto &argument : arguments) {
            if (argument.typeId() == QMetaType::Double && argument.toDouble() != std::trunc(argument.toDouble()))
                filling.emplace_back(argument.toDouble());
            else if (argument.typeId() == QMetaType::QString)
                filling.emplace_back(argument.toString());
            else
                filling.emplace_back(argument.toLongLong());
        }
        const QString text = Texts::shared().text(key);
        return filling.empty() ? text : formatted(text, filling, language());
    }
    Q_INVOKABLE QString count(const QString &key, qint64 count) const { return localizedCount(key, count); }
    Q_INVOKABLE QString number(qint64 number) const { return numberText(number); }
    Q_INVOKABLE QString list(const QStringList &items) const { return listText(items); }

Q_SIGNALS:
    void languageChanged();

private:
    Observation follow_;
};

} // namespace

void Texts::offerTo(QJSEngine &engine)
{
    const auto texts = engine.newQObject(new MarkupTexts(&engine));
    const auto offer = [&](const QString &name, const QString &function) {
        engine.globalObject().setProperty(name, engine.evaluate(function).call({texts}));
    };
    offer("localized", "(texts => (key, ...values) => texts.language && texts.text(key, values))");
    offer("localizedCount", "(texts => (key, count) => texts.language && texts.count(key, count))");
    offer("numberText", "(texts => number => texts.language && texts.number(number))");
    offer("listText", "(texts => items => texts.language && texts.list(items))");
}

#include "MarkupTexts.moc"
