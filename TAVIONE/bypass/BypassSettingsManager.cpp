#include "TAVIONE/bypass/BypassSettingsManager.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/json/Json.h"
#include "Platform/values/Messages.h"
#include "Platform/world/World.h"
#include "TAVICore/account/AccountAPI.h"
#include "TAVICore/account/AccountEpoch.h"
#include "TAVICore/account/CompleteSignIn.h"
#include "TAVICore/api/APIClient.h"
#include "TAVICore/api/APIError.h"
#include "TAVICore/api/UserFacingError.h"
#include "TAVICore/connection/BypassAPI.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/tunnel/RoutingLists.h"
#include "TAVIONE/bypass/DirectAccess.h"

namespace {

/// Present only once the account's settings were read.
constexpr auto settingsKey = "vpnBypassSettings";
constexpr auto zonesKey = "vpnBypassZones";
constexpr auto sitesKey = "vpnBypassSites";
constexpr auto localChangesKey = "vpnBypassHasLocalChanges";
/// Present while the service has not taken the latest change.
constexpr auto owedKey = "vpnBypassOwesChange";
constexpr auto orderKey = "vpnBypassDomainOrder";
/// The ids of the accounts whose last change on this device left nothing to bypass.
constexpr auto switchedOffKey = "vpnBypassSwitchedOffBy";

template <class T> std::optional<T> stored(const char *key)
{
    return tryDecode<T>(Defaults::standard().get<QByteArray>(key, {}));
}

bool hasLocalChanges()
{
    return Defaults::standard().get(localChangesKey, false);
}

/// Whether these are the settings that the service has for somebody who never chose.
bool isBlank(const BypassSettings &settings)
{
    return !settings.enabled && (settings.zones + settings.sites + settings.domains + settings.domainsOff).isEmpty();
}

QString accountId()
{
    return QString::number(lastSignedInUser().value_or(0));
}

bool hasSwitchedAllOff()
{
    return Defaults::standard().get<QStringList>(switchedOffKey, {}).contains(accountId());
}

void noteWhetherAllIsOff(const BypassSettings &settings)
{
    auto accounts = Defaults::standard().get<QStringList>(switchedOffKey, {});
    accounts.removeAll(accountId());
    if (!settings.enabled || (settings.zones + settings.sites + settings.domains).isEmpty())
        accounts << accountId();
    Defaults::standard().set(switchedOffKey, accounts);
}

/// Whose a token is; nothing where the service answers, but doesn't say it.
Task<std::optional<qint64>> ownerIfTold(Task<qint64> question)
{
    try {
        co_return co_await question;
    } catch (const APIError &error) {
        const int status = error.httpStatusCode.value_or(0);
        if (error.kind != APIError::DecodingError && status != 404 && status / 100 != 5)
            throw;
        co_return std::nullopt;
    }
}

/// Whether the token is the account's, as far as anybody can tell.
bool mayStandFor(std::optional<qint64> account, std::optional<qint64> told, bool isInQuestion)
{
    return told ? !account || account == told : !isInQuestion;
}

QStringList among(QStringList list, const QStringList &kept)
{
    list.removeIf([&](const QString &entry) { return !kept.contains(entry); });
    return list;
}

} // namespace

BypassSettingsManager &BypassSettingsManager::shared()
{
    return World::shared<BypassSettingsManager>();
}

BypassSettingsManager::BypassSettingsManager()
{
    Defaults::standard().remove("directAccessApplied");
    loadLocal();
    writeDirectAccessFile();
}

bool BypassSettingsManager::canEdit() const
{
    return isRead_ && APIClient::shared().hasAuthToken();
}

TaskOwner::Started<void> BypassSettingsManager::refresh()
{
    loadLocal();
    return tasks_.start(sync());
}

void BypassSettingsManager::loadLocal()
{
    const auto settings = stored<BypassSettings>(settingsKey);
    isRead_ = settings.has_value();
    settings_ = settings.value_or(BypassSettings{.enabled = false});
    // Where the stored settings are damaged, the service's count again.
    if (!isRead_ && hasLocalChanges())
        Defaults::standard().removeAll({localChangesKey, owedKey});
    catalogue_.zones = stored<QList<BypassZone>>(zonesKey).value_or(catalogue_.zones);
    catalogue_.sites = stored<QList<BypassSite>>(sitesKey).value_or(catalogue_.sites);
    Q_EMIT changed();
}

void BypassSettingsManager::startNewAccount()
{
    take({.enabled = false});
    writeDirectAccessFile();
    Q_EMIT changed();
}

void BypassSettingsManager::forget()
{
    Defaults::standard().removeAll({settingsKey, localChangesKey, owedKey, orderKey});
    rejectedDomains_.clear();
    syncError_.reset();
    isAppliedInCurrentSession = false;
    loadLocal();
    writeDirectAccessFile();
}

Task<> BypassSettingsManager::sync()
{
    // While nothing is read, the push is the last account's.
    if (pushing_.isRunning() && isRead_)
        co_return AppLogger::vpn.info("BypassSettingsManager: sync skipped — push in progress");
    const AccountEpoch asked;
    ++syncs_;
    syncError_.reset();
    Q_EMIT changed();
    try {
        co_await pull();
    } catch (const std::exception &error) {
        AppLogger::vpn.error("BypassSettingsManager: sync failed (using local): %s", error.what());
        if (asked.isCurrent())
            syncError_ = UserFacingError::message();
    }
    --syncs_;
    Q_EMIT changed();
    send();
}

Task<> BypassSettingsManager::pull()
{
    const AccountEpoch asked;
    catalogue_ = co_await api::getBypassCatalog();
    std::ranges::stable_sort(catalogue_.sites, {}, [](const BypassSite &site) {
        return site.order.value_or(std::numeric_limits<qint64>::max());
    });
    Defaults::standard().set(zonesKey, encode(catalogue_.zones));
    Defaults::standard().set(sitesKey, encode(catalogue_.sites));
    Q_EMIT changed();

    if (!hasLocalChanges()) {
        // Who comes back at once gets what they left.
        if (accountId() == leaver_)
            co_await farewell_.ended();
        const auto settings = co_await api::getBypassSettings();
        if (asked.isCurrent() && !hasLocalChanges())
            take(settings);
    }
    writeDirectAccessFile();
}

/// A blank answer can't be told from one that has everything switched off, and never replaces known settings.
void BypassSettingsManager::take(const BypassSettings &answer)
{
    if (isBlank(answer) && isRead_)
        return;
    settings_ = isBlank(answer) && !hasSwitchedAllOff() ? BypassSettings{.zones = {"ru", "rf"}} : answer;
    saveLocal();
    if (!std::exchange(isRead_, true))
        post(BypassSettingsWereRead{});
}

void BypassSettingsManager::update(BypassSettings settings)
{
    if (!canEdit())
        return;
    settings_ = std::move(settings);
    noteWhetherAllIsOff(settings_);
    isAppliedInCurrentSession = false;
    Defaults::standard().transaction([this] {
        Defaults::standard().set(localChangesKey, true);
        Defaults::standard().set(owedKey, true);
        saveLocal();
    });
    writeDirectAccessFile();
    send();
    Q_EMIT changed();
}

/// Whether the service has not taken the latest change, and may be sent it.
bool BypassSettingsManager::hasChangeToSend() const
{
    return Defaults::standard().has(owedKey) && canEdit() && !isMerging();
}

void BypassSettingsManager::send()
{
    if (hasChangeToSend() && !pushing_.isRunning())
        pushing_ = pushes_.start(push());
}

void BypassSettingsManager::sendAnew()
{
    if (hasChangeToSend())
        pushes_.endAll();
    send();
}

void BypassSettingsManager::sendLast(const QString &token)
{
    if (!hasChangeToSend())
        return;
    pushes_.endAll();
    leaver_ = accountId();
    const bool isInQuestion = isTokenInQuestion();
    farewell_ = tasks_.start([settings = settings_, token, leaver = lastSignedInUser(), isInQuestion]() -> Task<> {
        // The tunnel ends with the session, and cuts off what is under way through it.
        for (int attempts = 3; attempts > 0; --attempts) {
            try {
                if (mayStandFor(leaver, co_await ownerIfTold(api::fetchOwner(token)), isInQuestion))
                    co_await api::saveBypassSettings(settings, token);
                co_return;
            } catch (const APIError &error) {
                AppLogger::vpn.error("BypassSettingsManager: the last change is not sent: %s", error.what());
                if (const auto cause = error.underlyingURLError();
                    !cause || cause->code != URLError::NetworkConnectionLost)
                    co_return;
            }
        }
    });
}

/// One change at a time, or older settings might reach the service last. What changes meanwhile follows. They replace
/// all that an account has, so it is asked first whether the token still stands for the one in which they were made.
Task<> BypassSettingsManager::push()
{
    std::optional<BypassSettings> sent;
    while (hasChangeToSend() && sent != settings_) {
        const AccountEpoch asked;
        const auto owner = lastSignedInUser();
        sent = settings_;
        try {
            const auto told = co_await ownerIfTold(api::fetchOwner());
            if (!mayStandFor(owner, told, isTokenInQuestion()) || !hasChangeToSend())
                co_return;
            const auto reply = co_await api::saveBypassSettings(*sent);
            if (!asked.isCurrent())
                continue;
            if (settings_ == sent)
                Defaults::standard().remove(owedKey);
            rejectedDomains_ = reply.rejected;
            if (reply.data)
                reconcile(*sent, *reply.data);
            Q_EMIT changed();
        } catch (const std::exception &error) {
            AppLogger::vpn.error("BypassSettingsManager: push failed (local saved): %s", error.what());
            // A sign-in has cut it off, and may be the same person's.
            if (!asked.isCurrent())
                sent.reset();
        }
    }
}

/// Takes the own domains as the service has stored them, unless the person has changed them since.
void BypassSettingsManager::reconcile(const BypassSettings &sent, const BypassSettings &stored)
{
    if (settings_.domains != sent.domains || settings_.domainsOff != sent.domainsOff)
        return;
    settings_.domains = stored.domains;
    if (stored.hasDomainsOffField)
        settings_.domainsOff = stored.domainsOff;
    else
        settings_.domainsOff.removeIf([&](const QString &domain) { return stored.domains.contains(domain); });
    if (settings_.domains != sent.domains || settings_.domainsOff != sent.domainsOff) {
        saveLocal();
        writeDirectAccessFile();
    }
}

void BypassSettingsManager::toggleZone(const QString &id)
{
    auto settings = settings_;
    if (!settings.zones.removeIf([&](const QString &chosen) { return isSameZone(chosen, id); }))
        settings.zones << id;
    update(settings);
}

void BypassSettingsManager::toggleSite(const QString &id)
{
    auto settings = settings_;
    if (!settings.sites.removeAll(id))
        settings.sites << id;
    update(settings);
}

QList<BypassSite> BypassSettingsManager::orderedSites() const
{
    auto sites = catalogue_.sites;
    std::ranges::stable_partition(sites, [&](const BypassSite &site) { return settings_.sites.contains(site.id); });
    return sites;
}

QString BypassSettingsManager::normalizeDomain(const QString &typed)
{
    static const QRegularExpression scheme("\\A[a-z][a-z0-9+.-]*://");
    static const QRegularExpression path("[/?#]");
    auto text = typed.trimmed().toLower().remove(scheme);
    text = text.left(text.indexOf(path)).section('@', -1).section(':', 0, 0);
    while (text.endsWith('.'))
        text.chop(1);
    return text;
}

bool BypassSettingsManager::containsDomain(const QString &domain) const
{
    return settings_.domains.contains(domain) || settings_.domainsOff.contains(domain);
}

QStringList BypassSettingsManager::allDomainsInOrder() const
{
    const auto known = settings_.domains + settings_.domainsOff;
    auto domains = among(Defaults::standard().get<QStringList>(orderKey, {}), known) + known;
    domains.removeDuplicates();
    return domains;
}

QStringList BypassSettingsManager::orderedDomains() const
{
    auto domains = allDomainsInOrder();
    std::ranges::stable_partition(domains, [&](const QString &domain) { return settings_.domains.contains(domain); });
    return domains;
}

bool BypassSettingsManager::addDomain(const QString &typed)
{
    const auto domain = normalizeDomain(typed);
    const auto order = allDomainsInOrder();
    if (!canEdit() || domain.isEmpty() || order.contains(domain) || order.size() >= mostDomains)
        return false;
    Defaults::standard().set(orderKey, QStringList{domain} + order);
    auto settings = settings_;
    settings.domains << domain;
    update(settings);
    return true;
}

bool BypassSettingsManager::replaceDomain(const QString &old, const QString &typed)
{
    const auto domain = typed.trimmed().toLower();
    if (!canEdit() || !domain.contains('.') || !containsDomain(old))
        return false;
    if (containsDomain(domain))
        return domain == old;
    auto order = allDomainsInOrder();
    auto settings = settings_;
    for (auto *list : {&order, &settings.domains, &settings.domainsOff})
        std::ranges::replace(*list, old, domain);
    Defaults::standard().set(orderKey, order);
    update(settings);
    return true;
}

void BypassSettingsManager::removeDomain(const QString &domain)
{
    auto settings = settings_;
    settings.domains.removeAll(domain);
    settings.domainsOff.removeAll(domain);
    update(settings);
}

void BypassSettingsManager::toggleDomain(const QString &domain)
{
    const auto order = allDomainsInOrder();
    Defaults::standard().set(orderKey, order);
    auto settings = settings_;
    settings.domainsOff.removeAll(domain);
    (settings.domains.removeAll(domain) ? settings.domainsOff : settings.domains) << domain;
    settings.domains = among(order, settings.domains);
    settings.domainsOff = among(order, settings.domainsOff);
    update(settings);
}

QStringList BypassSettingsManager::directAccessDomains() const
{
    return ::directAccessDomains(settings_, catalogue_);
}

void BypassSettingsManager::saveLocal() const
{
    Defaults::standard().set(settingsKey, encode(settings_));
}

void BypassSettingsManager::writeDirectAccessFile() const
{
    const auto list = directAccessDomains();
    if (!RoutingLists::storeDirectAccessDomains(list))
        AppLogger::vpn.error("BypassSettingsManager: cannot access App Group: direct access domains not %s",
                             list.isEmpty() ? "cleared" : "written");
    else if (list.isEmpty())
        AppLogger::vpn.info("BypassSettingsManager: cleared direct access domains (plain TrustZuriru)");
    else
        AppLogger::vpn.info("BypassSettingsManager: wrote %ld direct access domains to App Group", list.size());
}
