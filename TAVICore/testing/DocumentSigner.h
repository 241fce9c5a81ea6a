#pragma once

#include "Platform/json/Json.h"
#include "Platform/process/Program.h"
#include "Platform/testing/TestSigner.h"

/// Signs documents as the service does, under its two keys, and lets the brand of this world know them.
class DocumentSigner {
public:
    explicit DocumentSigner(const TestSigner &primary = TestSigner(), const TestSigner &backup = TestSigner())
        : primary(primary), backup(backup)
    {
        Program::shared().settings["DocumentKeys"] =
            QJsonObject{{"A", text(primary.publicKey())}, {"B", text(backup.publicKey())}};
    }

    QByteArray envelope(const QJsonObject &payload, const QString &keyId = "A") const
    {
        const auto bytes = printJson(payload);
        return printJson(QJsonObject{
            {"kid", keyId}, {"payload", text(bytes)}, {"sig", text((keyId == "B" ? backup : primary).sign(bytes))}});
    }

    TestSigner primary, backup;

private:
    static QString text(const QByteArray &bytes) { return QString::fromLatin1(bytes.toBase64()); }
};
