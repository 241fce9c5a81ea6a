/*
 * Changes the user in the shared ledger file by reading it whole, replacing one key and writing it
 * back.
 */
#include "TAVICore/usage/TrafficLedger.h"

#include "Platform/files/Files.h"
#include "TAVICore/brand/AppGroup.h"

void TrafficLedger::setUser(std::optional<qint64> id)
{
    const auto path = AppGroup::file("traffic_ledger.json");
    if (!path)
        return;
    const auto stored = QJsonDocument::fromJson(Files::read(*path).value_or("")).object();
    auto ledger = stored;
    // Inserting Undefined removes the key, so without a user the ledger names nobody.
    ledger.insert("userId", id ? QJsonValue(*id) : QJsonValue::Undefined);
    // An unchanged ledger isn't written again.
    if (ledger != stored)
        Files::replace(*path, QJsonDocument(ledger).toJson(QJsonDocument::Compact));
}
