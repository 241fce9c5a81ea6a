#pragma once

#include "DevService/Accounts.h"
#include "Platform/testing/TestSigner.h"

/// What the stand-in keeps from one run to the next, so that what the programs have stored of it stays true. A new
/// one has fresh keys and no accounts.
struct Memory {
    struct EmailCode {
        QString digits;
        QDateTime sent;
        int attemptsLeft = 0;

        void fields(JsonFields &json);
    };

    /// The ports of the API, the entries and the late entry; 0 takes a free one.
    quint16 apiPort = 0;
    quint16 entryPort = 0;
    quint16 latePort = 0;
    /// The keys of the certificate authority and of the signed documents.
    TestSigner authority{}, primary{}, backup{};
    QString channelPassword = QUuid::createUuid().toString(QUuid::Id128);
    Accounts accounts;
    /// By address, in lower case.
    QMap<QString, EmailCode> emailCodes{};

    /// A new one where the file is missing or damaged. A port that another program has taken since is given up.
    static Memory read(const QString &path);

    void fields(JsonFields &json);
};
