/*
 * Makes the offline cache, the DNS protection model and the widget's snapshot writer forget the
 * account.
 */
#include "TAVIONE/account/ForgetAccountData.h"

#include "TAVICore/account/OfflineAccountCache.h"
#include "TAVIONE/protection/DNSProtectionModel.h"
#include "TAVIONE/widget/VPNWidgetSnapshotWriter.h"

void forgetAccountData()
{
    OfflineAccountCache::clear();
    DNSProtectionModel::shared().forget();
    VPNWidgetSnapshotWriter::shared().forget();
}
