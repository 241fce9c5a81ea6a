/*
 * Keeps the last mailed code in memory, and for a signed-in user in Defaults too, so that it
 * survives a restart. Times since boot mean nothing after one, so the remaining life is stored
 * with the wall-clock time.
 */
#include "TAVIUIKit/signin/MailedCode.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/world/World.h"
#include "TAVICore/account/CompleteSignIn.h"

static constexpr auto key = "tavi.mailedCode";

bool MailedCode::isGood() const
{
    return account.isCurrent() && Clock::shared().sinceBoot() < endsAt;
}

qint64 MailedCode::nextIn() const
{
    // Rounded to whole seconds: 59.6 gives 60, and 0.4 gives 0. A code of another account holds
    // nothing up.
    return account.isCurrent() ? std::max<qint64>(0, qRound64((nextAt - Clock::shared().sinceBoot()).count())) : 0;
}

LastMailedCode &LastMailedCode::shared()
{
    return World::shared<LastMailedCode>();
}

const MailedCode &LastMailedCode::get()
{
    if (code_.address.isEmpty())
        code_ = stored();
    return code_;
}

MailedCode LastMailedCode::stored()
{
    const auto user = lastSignedInUser();
    const auto kept = Defaults::standard().get(key, QVariantMap());
    const auto age = Clock::shared().ageOf(kept["at"].toDouble());
    if (!user || kept["user"].toLongLong() != *user || !age)
        return {};
    // With a life of 600 s kept 200 s ago, 400 s remain. nextAt isn't stored, so nextIn() is 0
    // after a restart.
    return {.address = kept["address"].toString(),
            .hasPassword = kept["hasPassword"].toBool(),
            .endsAt = Clock::shared().sinceBoot() + Seconds(kept["life"].toDouble()) - *age};
}

void LastMailedCode::keep(const MailedCode &code)
{
    code_ = code;
    const auto user = lastSignedInUser();
    // A code that is over stays in memory but leaves the store. forget() relies on this to clear
    // both.
    if (!user || !code.isGood())
        return Defaults::standard().remove(key);
    Defaults::standard().set(key,
                             QVariantMap{{"user", *user},
                                         {"address", code.address},
                                         {"hasPassword", code.hasPassword},
                                         {"at", Clock::shared().now()},
                                         {"life", (code.endsAt - Clock::shared().sinceBoot()).count()}});
}

void LastMailedCode::forget()
{
    ++timesForgotten_;
    keep({});
}
