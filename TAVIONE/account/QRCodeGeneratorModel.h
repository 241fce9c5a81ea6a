#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/time/Clock.h"
#include "TAVICore/account/AccountMerge.h"

#include <QtQml/qqmlregistration.h>

/// A one-time code by which another device merges its account with this one, and the time that it has left.
class QRCodeGeneratorModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(bool isLoading READ isLoading NOTIFY changed)
    Q_PROPERTY(QString errorMessage READ errorMessage NOTIFY changed)
    Q_PROPERTY(QString qrData READ qrData NOTIFY changed)
    Q_PROPERTY(QString shortCode READ shortCode NOTIFY changed)
    Q_PROPERTY(Life life READ life NOTIFY changed)
    /// The time until the code expires, as in "29:59".
    Q_PROPERTY(QString timeLeft READ timeLeft NOTIFY changed)

public:
    enum Life { Unknown, Plenty, Little, LastMinute, Expired };
    Q_ENUM(Life)

    QRCodeGeneratorModel() { refreshCode(); }

    bool isLoading() const { return !code_ && errorMessage_.isEmpty(); }
    QString errorMessage() const { return errorMessage_; }
    QString qrData() const { return code_ ? code_->qrData : QString(); }
    QString shortCode() const { return code_ ? code_->shortCode.value_or(QString()) : QString(); }
    Life life() const;
    QString timeLeft() const;

    Q_INVOKABLE void refreshCode();

Q_SIGNALS:
    void changed();

private:
    Task<> generateCode();
    std::optional<qint64> secondsRemaining() const;

    std::optional<QRGenerateResponse> code_;
    QString errorMessage_;
    TaskOwner tasks_;
};
