/*
 * Merges one JSON object of event facts into another in place.
 */
#include "TAVIONE/connection/reports/Facts.h"

void fillGaps(QJsonObject &facts, const QJsonObject &more)
{
    for (auto fact = more.begin(); fact != more.end(); ++fact) {
        // A key that holds null counts as present and is kept.
        if (!facts.contains(fact.key()))
            facts.insert(fact.key(), fact.value());
    }
}

void overlay(QJsonObject &facts, const QJsonObject &more)
{
    for (auto fact = more.begin(); fact != more.end(); ++fact)
        facts.insert(fact.key(), fact.value());
}
