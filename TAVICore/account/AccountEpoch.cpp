#include "TAVICore/account/AccountEpoch.h"

#include "Platform/world/World.h"

namespace {

struct SignIns {
    quint64 count = 0;
};

} // namespace

AccountEpoch::AccountEpoch() : number_(World::shared<SignIns>().count) {}

void AccountEpoch::advance()
{
    ++World::shared<SignIns>().count;
}
