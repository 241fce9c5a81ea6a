#pragma once

#include "Platform/tasks/TaskOwner.h"

struct MobileCardCTA;

/// Where cards lead. The account's pages and the service's website open signed in, through a link that the service
/// mints for one use. Nothing here depends on the screen that asked, which may be gone by then.
class CardActions {
public:
    static CardActions &shared();

    void handleCardCTA(const MobileCardCTA &cta);
    /// Opens the account's pages signed in, or nothing if the service gives no link. `source` tells the service where
    /// the person pressed.
    TaskOwner::Started<void> openCabinetViaOneTimeLink(const QString &source);

private:
    TaskOwner tasks_;
};
