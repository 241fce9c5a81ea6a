#include "DevService/Memory.h"

#include "Platform/files/Files.h"

#include <QTcpServer>

static bool readJson(const QJsonValue &json, TestSigner &key, JsonReading &reading)
{
    return key.setPrivateKey(QByteArray::fromBase64(json.toString().toLatin1())) || reading.fail(json, "no key");
}

static QJsonValue writeJson(const TestSigner &key, JsonDates)
{
    return QString::fromLatin1(key.privateKey().toBase64());
}

JSON_FIELDS(Memory::EmailCode, digits, sent, attemptsLeft)

void Memory::fields(JsonFields &json)
{
    json(NAMED(apiPort, entryPort, latePort, authority, primary, backup, channelPassword, accounts));
    json.lenient(NAMED(emailCodes));
}

Memory Memory::read(const QString &path)
{
    auto memory = tryDecode<Memory>(Files::read(path).value_or("")).value_or(Memory());
    for (auto *port : {&memory.apiPort, &memory.entryPort, &memory.latePort}) {
        // The temporary server closes at the end of this condition, which leaves the port to the
        // real one. A stored 0 passes, as it asks for any free port, and stays 0.
        if (!QTcpServer().listen(QHostAddress::LocalHost, *port))
            *port = 0;
    }
    return memory;
}
