#pragma once

#include "TAVIONE/protection/ProtectionPageModel.h"
#include "TAVIUIKit/forms/RowList.h"

struct ProtectionExceptionRow {
    Q_GADGET
    QML_VALUE_TYPE(protectionExceptionRow)
    Q_PROPERTY(QString domain MEMBER domain CONSTANT)
    Q_PROPERTY(QString title MEMBER title CONSTANT)
    Q_PROPERTY(QString detail MEMBER detail CONSTANT)

public:
    QString domain;
    QString title;
    /// Says when and where the exception was added.
    QString detail;

    bool operator==(const ProtectionExceptionRow &) const = default;
};

/// The account's allowed sites, and the field in which the person adds one.
class ProtectionExceptionsModel : public ProtectionPageModel {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QString input MEMBER input_ WRITE setInput NOTIFY changed)
    Q_PROPERTY(bool isAdding MEMBER isAdding_ NOTIFY changed)
    Q_PROPERTY(bool canAdd READ canAdd NOTIFY changed)
    Q_PROPERTY(bool canDelete READ canDelete NOTIFY changed)
    /// The line below the field: it gives the error, or says that there is no room for more sites.
    Q_PROPERTY(QString hint READ hint NOTIFY changed)
    Q_PROPERTY(bool hasError READ hasError NOTIFY changed)
    Q_PROPERTY(QAbstractListModel *exceptions READ exceptions CONSTANT)
    Q_PROPERTY(int count READ count NOTIFY changed)

public:
    ProtectionExceptionsModel() { makeRows(); }

    void setInput(const QString &input);
    bool canAdd() const;
    bool canDelete() const { return !protection.exceptionBusy(); }
    QString hint() const;
    bool hasError() const { return result_ != Result::ok; }
    RowList *exceptions() { return &exceptions_; }
    int count() const { return exceptions_.rowCount(); }

    Q_INVOKABLE void submit();
    Q_INVOKABLE void remove(const QString &domain);

private:
    using Result = DNSProtectionModel::ExceptionResult;

    void makeRows() override;

    QString input_;
    bool isAdding_ = false;
    Result result_ = Result::ok;
    RowList exceptions_;
    TaskOwner tasks_;
};
