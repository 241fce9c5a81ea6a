#include "TAVIONE/protection/ProtectionExceptionsModel.h"

#include "Platform/texts/Texts.h"
#include "Platform/texts/Wording.h"

static QString sourceText(const QString &source)
{
    static const QHash<QString, QString> systems = {{"ios", "iPhone"}, {"android", "Android"}, {"windows", "Windows"}};
    if (source == "mac")
        return localized("protection_exc_from_computer");
    return source == "account" ? localized("protection_exc_from_account") : systems.value(source);
}

static QString detailOf(const DNSProtectionException &exception)
{
    const auto source = sourceText(exception.source.value_or(""));
    const auto added = QDateTime::fromString(exception.addedAt.value_or(""), Qt::ISODateWithMs);
    // Without a zone it names no moment.
    if (!added.isValid() || added.timeSpec() == Qt::LocalTime)
        return source;
    const auto day = dateTextFromTemplate(double(added.toSecsSinceEpoch()), "dMMM");
    return source.isEmpty() ? localized("protection_exc_added_on", day)
                            : localized("protection_exc_added", day, source);
}

void ProtectionExceptionsModel::setInput(const QString &input)
{
    input_ = input;
    result_ = Result::ok;
    Q_EMIT changed();
}

bool ProtectionExceptionsModel::canAdd() const
{
    return !input_.trimmed().isEmpty() && !isAdding_ && !protection.exceptionBusy() && !protection.isAtExceptionsLimit()
        && (result_ == Result::ok || result_ == Result::failed);
}

QString ProtectionExceptionsModel::hint() const
{
    return DNSProtectionModel::explain(!hasError() && protection.isAtExceptionsLimit() ? Result::limit : result_);
}

void ProtectionExceptionsModel::submit()
{
    if (!canAdd())
        return;
    isAdding_ = true;
    setInput(input_);
    tasks_.start([this, adding = protection.addException(input_)]() -> Task<> {
        result_ = co_await adding;
        isAdding_ = false;
        if (result_ == Result::ok)
            input_.clear();
        Q_EMIT changed();
    });
}

void ProtectionExceptionsModel::remove(const QString &domain)
{
    const auto all = protection.exceptions();
    if (const auto found = std::ranges::find(all, domain, &DNSProtectionException::domain); found != all.end())
        protection.deleteException(*found);
}

void ProtectionExceptionsModel::makeRows()
{
    const auto section = localized("protection_exc_section");
    QList<RowList::Row> rows;
    for (const auto &exception : protection.exceptions()) {
        const auto &domain = exception.domain;
        const QString title = exception.mixedScripts ? exception.display + " (" + domain + ")" : exception.display;
        rows.append({domain, QVariant::fromValue(ProtectionExceptionRow{domain, title, detailOf(exception)}), section});
    }
    const auto before = count();
    exceptions_.set(rows);
    if (count() < before && (result_ == Result::limit || result_ == Result::duplicate))
        result_ = Result::ok;
}
