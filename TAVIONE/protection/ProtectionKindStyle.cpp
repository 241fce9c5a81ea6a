#include "TAVIONE/protection/ProtectionKindStyle.h"

#include "Platform/texts/Texts.h"

ProtectionKindStyle::ProtectionKindStyle(DNSProtectionCategory category)
{
    struct Row {
        const char *color, *icon, *title, *sub, *shortTitle;
    };
    static constexpr Row rows[] = {
        {"cyan", "speaker.wave.2.fill", textKey("protection_ads"), textKey("protection_ads_sub"),
         textKey("protection_short_ads")},
        {"purple", "eye.slash", textKey("protection_trk"), textKey("protection_trk_sub"),
         textKey("protection_short_trk")},
        {"orange", "figure.and.child.holdinghands", textKey("protection_kids"), textKey("protection_kids_sub"),
         textKey("protection_short_kids")},
        {"pink", "fish", textKey("protection_fraud"), textKey("protection_fraud_sub"),
         textKey("protection_short_fraud")},
        {"red", "ladybug.fill", textKey("protection_malware"), textKey("protection_malware_sub"),
         textKey("protection_short_malware")},
        {"yellow", "hammer.fill", textKey("protection_mining"), textKey("protection_mining_sub"),
         textKey("protection_short_mining")},
        {"blue", "sparkles", textKey("protection_new_domains"), textKey("protection_new_domains_sub"),
         textKey("protection_short_new_domains")},
    };
    static_assert(std::size(rows) == dnsProtectionCategories.size());
    const auto &row = rows[int(category)];
    color = row.color;
    icon = row.icon;
    title = row.title;
    sub = row.sub;
    shortTitle = row.shortTitle;
}
