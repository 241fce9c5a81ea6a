/*
 * Turns the shared manager's settings and catalogue into one flat list of rows for the page, and
 * passes the person's edits back to the manager. The manager's changed signal runs rebuild(),
 * which makes the rows anew and hands them to rows_, so no row is ever patched in place. The model
 * itself keeps only what belongs to the page: the text being typed, its icon, the last error and
 * the notice, the icon and the notice each with a timer.
 */
#include "TAVIONE/bypass/BypassSettingsModel.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/texts/Texts.h"
#include "Platform/texts/Wording.h"
#include "Platform/values/Messages.h"
#include "TAVICore/account/CurrentAccount.h"
#include "TAVICore/api/APIClient.h"
#include "TAVICore/language/LocalizationManager.h"
#include "TAVIONE/bypass/BypassSettingsManager.h"
#include "TAVIONE/bypass/DirectAccess.h"
#include "TAVIONE/bypass/TunnelInUse.h"

namespace {

using Kind = BypassSettingsModel::Kind;

/// The one that the person chose, not the one that the interface fell back on.
QString catalogueLanguage()
{
    // Only the part before the first hyphen counts: "pt-BR" gives "pt".
    return Defaults::standard().get<QString>("selectedLanguage", "en").section('-', 0, 0);
}

QList<BypassRow> zoneRows(const BypassSettingsManager &manager)
{
    QList<BypassRow> rows;
    for (const auto &zone : manager.availableZones()) {
        // hasZone() rather than a plain contains(), because the settings may hold "rf" where the
        // catalogue says "рф".
        rows << BypassRow{.kind = Kind::Zone,
                          .id = zone.id,
                          .text = zone.localizedLabel(catalogueLanguage()),
                          .isOn = hasZone(manager.settings(), zone.id)};
    }
    // The header travels with the rows, so a section without rows would vanish from the page. This
    // one row keeps it there and says why it is empty.
    if (rows.isEmpty()) {
        rows << BypassRow{.kind = Kind::NoZones,
                          .text =
                              manager.isSyncing() ? localized("bypass_loading_zones") : localized("bypass_no_zones")};
    }
    return rows;
}

QList<BypassRow> domainRows(const BypassSettingsManager &manager)
{
    QList<BypassRow> rows;
    for (const auto &domain : manager.orderedDomains()) {
        rows << BypassRow{.kind = Kind::Domain,
                          .id = domain,
                          .text = domain,
                          .isOn = manager.settings().domains.contains(domain),
                          .icon = {domain}};
    }
    // The entry field is a row as well and comes last, even when no domain is listed.
    return rows << BypassRow{.kind = Kind::NewDomain};
}

QList<BypassRow> siteRows(const BypassSettingsManager &manager)
{
    QList<BypassRow> rows;
    for (const auto &site : manager.orderedSites()) {
        rows << BypassRow{.kind = Kind::Site,
                          .id = site.id,
                          .text = site.localizedName(catalogueLanguage()),
                          .detail = site.mainDomain(),
                          .isOn = manager.settings().sites.contains(site.id),
                          .icon = {site.mainDomain(), site.id, site.iconUrl.value_or("")}};
    }
    return rows;
}

} // namespace

BypassSettingsModel::BypassSettingsModel() : manager_(BypassSettingsManager::shared())
{
    connect(&manager_, &BypassSettingsManager::changed, this, &BypassSettingsModel::rebuild);
    language_ = observe<LanguageDidChange>([this] { rebuild(); });
    // A half-typed domain and its error belong to the former account state. Repeats are skipped,
    // or a state published again unchanged would wipe what is being typed.
    account_ = CurrentAccount::shared().state.observe(
        [this](const auto &) {
            errorKey_.clear();
            setNewDomain({});
        },
        Published<CurrentAccount::State>::SkipFirst | Published<CurrentAccount::State>::SkipRepeats);
    // The observers tell only of later changes, so the first list has to be made here.
    rebuild();
}

void BypassSettingsModel::rebuild()
{
    QList<RowList::Row> rows;
    const auto addSection = [&](const QString &header, QList<BypassRow> section, const QString &footer = {}) {
        for (auto &row : section) {
            row.footer = footer;
            // The kind goes before the id to keep the keys of different sections apart: "com" is
            // "1com" as a zone and "3com" as a domain. This relies on kinds of one digit; with a
            // kind 10, its id "x" would collide with the id "0x" of kind 1.
            rows << RowList::Row{QString::number(row.kind) + row.id, QVariant::fromValue(row), header};
        }
    };
    const bool isOn = manager_.settings().enabled;
    addSection({},
               {{.kind = Enable,
                 .text = localized("bypass_enable"),
                 .detail = localized("bypass_enable_desc"),
                 .isOn = isOn}});
    // While the bypass is off, only the main switch is listed. The choices stay in the settings
    // and come back with it.
    if (isOn) {
        addSection(localized("bypass_zones_header"), zoneRows(manager_));
        addSection(localized("bypass_domains_header"), domainRows(manager_), localized("bypass_domains_footer"));
        addSection(localized("bypass_popular_header"), siteRows(manager_), localized("bypass_popular_footer"));
    }
    rows_.set(rows);
    // Needed even if the rows stay equal: face, isSyncing and problems are read from the manager,
    // and QML hears of their changes only through this signal.
    Q_EMIT changed();
}

BypassSettingsModel::Face BypassSettingsModel::face() const
{
    // Asked first, so that settings that can be edited are shown even without a token.
    if (manager_.canEdit())
        return Editor;
    if (!APIClient::shared().hasAuthToken())
        return SignedOut;
    // An error counts only while no sync runs, so a new attempt shows Loading and not the old
    // failure.
    return manager_.syncError() && !manager_.isSyncing() ? Unreadable : Loading;
}

bool BypassSettingsModel::isSyncing() const
{
    return manager_.isSyncing();
}

QString BypassSettingsModel::problems() const
{
    QStringList lines;
    if (!errorKey_.isEmpty())
        lines << localized(errorKey_);
    if (!manager_.rejectedDomains().isEmpty())
        lines << localized("bypass_domains_rejected", listText(manager_.rejectedDomains()));
    return lines.join('\n');
}

void BypassSettingsModel::refresh()
{
    manager_.refresh();
}

void BypassSettingsModel::toggle(int kind, const QString &id)
{
    if (kind == Zone) {
        manager_.toggleZone(id);
    } else if (kind == Site) {
        manager_.toggleSite(id);
    } else if (kind == Domain) {
        manager_.toggleDomain(id);
    } else {
        // Every kind but the three above ends here and flips the main switch, so the page may call
        // this only for rows that have a switch. The settings are copied because update() takes a
        // whole set.
        auto settings = manager_.settings();
        settings.enabled = !settings.enabled;
        manager_.update(settings);
    }
    showNoticeIfActive();
}

void BypassSettingsModel::setNewDomain(const QString &text)
{
    newDomain_ = text;
    const auto domain = BypassSettingsManager::normalizeDomain(text);
    // The last label needs two characters: "example.c" is still too short, "example.co" will do.
    if (domain.contains('.') && domain.section('.', -1).size() >= 2) {
        // The icon's source is set only after half a second, so that not every letter typed leads
        // to a lookup. Until then typedIcon_ keeps its former value.
        typingPause_ = Clock::shared().after(0.5s, [this, domain] {
            typedIcon_ = {domain};
            Q_EMIT changed();
        });
    } else {
        typingPause_.stop();
        typedIcon_ = {};
    }
    Q_EMIT changed();
}

void BypassSettingsModel::add()
{
    const auto domain = BypassSettingsManager::normalizeDomain(newDomain_);
    errorKey_.clear();
    if (!domain.contains('.')) {
        errorKey_ = textKey("bypass_domain_invalid");
    } else if (manager_.containsDomain(domain)) {
        errorKey_ = textKey("bypass_domain_duplicate");
    } else if (!manager_.addDomain(domain)) {
        // addDomain() also refuses empty and listed domains, but the checks above have ruled these
        // out, so a full list is the reason left. Their order matters for the message.
        errorKey_ = textKey("bypass_domain_limit");
    } else {
        // Clearing the text this way also stops a waiting timer and drops the typed icon.
        setNewDomain({});
        showNoticeIfActive();
    }
    Q_EMIT changed();
}

void BypassSettingsModel::remove(const QString &domain)
{
    manager_.removeDomain(domain);
    showNoticeIfActive();
}

void BypassSettingsModel::showNoticeIfActive()
{
    // Without a tunnel there is nothing to warn of, as the next one reads the new list when it
    // starts.
    if (!TunnelInUse::shared().value)
        return;
    showsNotice_ = true;
    // A further change puts a new timer in place of this one, so the notice stays for four seconds
    // after the last change.
    notice_ = Clock::shared().after(4s, [this] {
        showsNotice_ = false;
        Q_EMIT changed();
    });
    Q_EMIT changed();
}
