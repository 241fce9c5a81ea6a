#include "Platform/keychain/DesktopKeychain.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/keychain/KeyringQuestion.h"
#include "Platform/tasks/Background.h"
#include "Platform/time/Clock.h"

#include <libsecret/secret.h>

namespace {

std::shared_ptr<SecretService> openService(GCancellable *cancellable, GError **error)
{
    // Keys are exchanged with the first secret, and not each time that somebody looks whether it is open.
    auto *service = secret_service_open_sync(SECRET_TYPE_SERVICE, nullptr, SECRET_SERVICE_NONE, cancellable, error);
    if (!service)
        return nullptr;
    // GLib would end the process with the bus.
    g_dbus_connection_set_exit_on_close(g_dbus_proxy_get_connection(G_DBUS_PROXY(service)), false);
    return {service, g_object_unref};
}

std::shared_ptr<GDBusConnection> connectionOf(SecretService *service)
{
    return {G_DBUS_CONNECTION(g_object_ref(g_dbus_proxy_get_connection(G_DBUS_PROXY(service)))), g_object_unref};
}

/// The collection in which the desktop keeps secrets; a person who never had one has none.
SecretCollection *defaultCollection(SecretService *service, GCancellable *cancellable, GError **error)
{
    return secret_collection_for_alias_sync(service, SECRET_COLLECTION_DEFAULT, SECRET_COLLECTION_NONE, cancellable,
                                            error);
}

/// GLib leaves the end of a proxy's clean-up to the context in which it was made, and no loop runs a worker's. So each
/// worker has one that is run dry after its calls.
void runIn(GMainContext *context, const std::function<void()> &work)
{
    g_main_context_push_thread_default(context);
    work();
    while (g_main_context_iteration(context, false)) {}
    g_main_context_pop_thread_default(context);
}

/// Counts the item's changes, before and after each: the count is odd while one is under way.
QString changesKey(const KeychainItem &item)
{
    return "keychain/" + item.service + "/" + item.account;
}

/// What an open keychain has told of items, up to the first that can't be read.
struct Loaded {
    KeychainStatus status = KeychainStatus::Unavailable;
    QList<Keychain::Answer> answers;
    std::shared_ptr<GDBusConnection> connection;
};

} // namespace

struct DesktopKeychain::Exchange {
    SecretCollection *collection;
    GCancellable *cancellable;
    GError **error;

    Answer find(const KeychainItem &item) const
    {
        const auto found = search(item);
        if (!found)
            return {*error ? KeychainStatus::Unavailable : KeychainStatus::NotFound};
        g_autoptr(SecretValue) value = secret_item_get_secret(found.get());
        if (!value)
            return {secret_item_get_locked(found.get()) ? KeychainStatus::Declined : KeychainStatus::Unavailable};
        gsize length = 0;
        const auto *bytes = secret_value_get(value, &length);
        return {KeychainStatus::Done, QByteArray(bytes, qsizetype(length))};
    }

    Answer save(const KeychainItem &item, const QByteArray &secret) const
    {
        g_autoptr(SecretValue) value =
            secret_value_new(secret.constData(), gssize(secret.size()), "application/octet-stream");
        g_autoptr(SecretItem) saved = secret_item_create_sync(collection, nullptr, attributes(item).get(),
                                                              qUtf8Printable(item.service + " " + item.account), value,
                                                              SECRET_ITEM_CREATE_REPLACE, cancellable, error);
        return {saved ? KeychainStatus::Done : KeychainStatus::Unavailable};
    }

    Answer remove(const KeychainItem &item) const
    {
        const auto found = search(item);
        if (found && secret_item_delete_sync(found.get(), cancellable, error))
            return {KeychainStatus::Done};
        return {*error ? KeychainStatus::Unavailable : KeychainStatus::NotFound};
    }

    /// Has the person asked for all that lies beside the item, so that they hear one question.
    void askToRead(const KeychainItem &item) const
    {
        const auto beside = attributes(item);
        g_hash_table_remove(beside.get(), "account");
        const auto flags = SecretSearchFlags(SECRET_SEARCH_ALL | SECRET_SEARCH_UNLOCK);
        g_autolist(SecretItem) asked =
            secret_collection_search_sync(collection, nullptr, beside.get(), flags, cancellable, error);
    }

    static Loaded load(const QList<KeychainItem> &items, bool asks, GCancellable *cancellable)
    {
        g_autoptr(GError) error = nullptr;
        const auto service = openService(cancellable, &error);
        g_autoptr(SecretCollection) collection =
            service ? defaultCollection(service.get(), cancellable, &error) : nullptr;
        Loaded loaded;
        if (service)
            loaded.connection = connectionOf(service.get());
        if (!collection || secret_collection_get_locked(collection))
            return loaded;
        const Exchange exchange{collection, cancellable, &error};
        if (asks)
            exchange.askToRead(items.first());
        for (const auto &item : items) {
            const auto answer = exchange.find(item);
            loaded.status = answer.status == KeychainStatus::NotFound ? KeychainStatus::Done : answer.status;
            if (loaded.status != KeychainStatus::Done)
                break;
            loaded.answers << answer;
        }
        return loaded;
    }

private:
    static std::shared_ptr<GHashTable> attributes(const KeychainItem &item)
    {
        std::shared_ptr<GHashTable> table(g_hash_table_new_full(g_str_hash, g_str_equal, nullptr, g_free),
                                          g_hash_table_unref);
        for (const auto &[name, value] :
             {std::pair("service", item.service), {"account", item.account}, {"group", item.group}})
            g_hash_table_insert(table.get(), const_cast<char *>(name), g_strdup(qUtf8Printable(value)));
        return table;
    }

    std::shared_ptr<SecretItem> search(const KeychainItem &item) const
    {
        g_autolist(SecretItem) items = secret_collection_search_sync(collection, nullptr, attributes(item).get(),
                                                                     SECRET_SEARCH_LOAD_SECRETS, cancellable, error);
        if (!items)
            return nullptr;
        return {SECRET_ITEM(g_object_ref(items->data)), g_object_unref};
    }
};

Keychain::Answer DesktopKeychain::readSecret(const KeychainItem &item)
{
    int changes = notesOn(item).get(changesKey(item), 0);
    if (changes % 2) {
        // Waits for the writer, or counts for one that has died.
        notesOn(item).update<int>(changesKey(item),
                                  [&](auto count) { return changes = (count.value_or(0) + 1) / 2 * 2; });
    }
    if (isKnown(item, changes))
        return known_[item].answer;
    const auto answer = ask([&](const Exchange &exchange) { return exchange.find(item); }, silentUntil_);
    if (answer.status != KeychainStatus::Unavailable)
        known_[item] = {changes, answer};
    return answer;
}

bool DesktopKeychain::isKnown(const KeychainItem &item, int changes) const
{
    const auto known = known_.find(item);
    return known != known_.end() && known->second.changes == changes;
}

KeychainStatus DesktopKeychain::addSecret(const KeychainItem &item, const QByteArray &secret)
{
    return write(item, {KeychainStatus::Done, secret}, [&](const Exchange &exchange) -> Answer {
        const auto present = exchange.find(item);
        if (present.status == KeychainStatus::Done)
            return {KeychainStatus::AlreadyExists};
        return present.status == KeychainStatus::NotFound ? exchange.save(item, secret) : present;
    });
}

KeychainStatus DesktopKeychain::saveSecret(const KeychainItem &item, const QByteArray &secret)
{
    return write(item, {KeychainStatus::Done, secret},
                 [&](const Exchange &exchange) { return exchange.save(item, secret); });
}

KeychainStatus DesktopKeychain::removeSecret(const KeychainItem &item)
{
    return write(item, {KeychainStatus::NotFound}, [&](const Exchange &exchange) { return exchange.remove(item); });
}

KeychainStatus DesktopKeychain::write(const KeychainItem &item, const Answer &written, const Call &call)
{
    // A locked one takes nothing, and what all programs know of the item still holds. Where it hides the old secret, it
    // would ask the person before it takes the new one.
    const auto takesIt = [&](const Exchange &exchange) -> Answer {
        const bool hidesIt =
            written.status == KeychainStatus::Done && exchange.find(item).status == KeychainStatus::Declined;
        hidesSecrets_ |= hidesIt;
        return {hidesIt ? KeychainStatus::Declined : KeychainStatus::Done};
    };
    if (ask(takesIt, fullUntil_).status != KeychainStatus::Done)
        return KeychainStatus::Unavailable;
    auto &notes = notesOn(item);
    const auto key = changesKey(item);
    std::optional<KeychainStatus> status;
    while (!status) {
        notes.update<int>(key, [](auto count) { return count.value_or(0) | 1; });
        // In here no other process writes a secret of the same group.
        notes.transaction([&] {
            const int count = notes.get(key, 0) + 1;
            if (count % 2)
                return; // a reader has taken us for dead
            status = ask(call, fullUntil_).status;
            notes.set(key, count);
            known_.erase(item);
            if (status == KeychainStatus::Done)
                known_[item] = {count, written};
        });
    }
    return *status;
}

Keychain::Answer DesktopKeychain::ask(const Call &call, Seconds &refusedUntil)
{
    constexpr auto patience = 2000ms;
    const auto &clock = Clock::shared();
    if (clock.uptime() < std::max(silentUntil_, refusedUntil))
        return {KeychainStatus::Unavailable};
    Answer answer;
    QSemaphore done;
    g_autoptr(GCancellable) cancellable = g_cancellable_new();
    worker_.start([&] {
        static auto *const context = g_main_context_new();
        runIn(context, [&] { answer = askOnWorker(call, cancellable); });
        done.release();
    });
    const bool answered = done.tryAcquire(1, patience.count());
    if (!answered) {
        g_cancellable_cancel(cancellable);
        done.acquire();
    }
    if (answer.status == KeychainStatus::Declined)
        answer.status = KeychainStatus::Unavailable;
    if (answer.status == KeychainStatus::Unavailable)
        (answered ? refusedUntil : silentUntil_) = clock.uptime() + (answered ? 1s : 30s);
    return answer;
}

Keychain::Answer DesktopKeychain::askOnWorker(const Call &call, GCancellable *cancellable)
{
    const bool mayBeOutdated = service_ != nullptr;
    g_autoptr(GError) error = nullptr;
    if (!service_)
        service_ = openService(cancellable, &error);
    g_autoptr(SecretCollection) collection =
        service_ ? defaultCollection(service_.get(), cancellable, &error) : nullptr;
    Answer answer{KeychainStatus::Unavailable};
    if (collection && !secret_collection_get_locked(collection))
        answer = call({collection, cancellable, &error});
    if (!error)
        return answer;
    service_.reset();
    // The desktop's service may have been started anew since we last asked.
    if (mayBeOutdated && !g_cancellable_is_cancelled(cancellable))
        return askOnWorker(call, cancellable);
    qWarning("The secret service doesn't answer: %s", error->message);
    return {KeychainStatus::Unavailable};
}

Task<KeychainStatus> DesktopKeychain::askToUnlock(bool mayMake)
{
    const auto status = co_await openKeyring(QDBusConnection::sessionBus(), window ? window() : QString(), mayMake);
    silentUntil_ = fullUntil_ = 0s;
    co_return status;
}

Task<bool> DesktopKeychain::unlocksUnasked()
{
    return opensUnasked(QDBusConnection::sessionBus());
}

Task<KeychainStatus> DesktopKeychain::load(QList<KeychainItem> items, bool asks)
{
    const auto changesOf = [](const KeychainItem &item) { return notesOn(item).get(changesKey(item), 0); };
    items.removeIf([&](const KeychainItem &item) { return !hidesSecrets_ && isKnown(item, changesOf(item)); });
    if (items.isEmpty())
        co_return KeychainStatus::Done;
    QList<int> changes;
    std::ranges::transform(items, std::back_inserter(changes), changesOf);

    const std::shared_ptr<GCancellable> cancellable(g_cancellable_new(), g_object_unref);
    const auto end = qScopeGuard([cancellable] { g_cancellable_cancel(cancellable.get()); });
    const auto loaded = co_await runInBackground([=] {
        // The person may take minutes, and others need their turn.
        QThreadPool::globalInstance()->releaseThread();
        const auto back = qScopeGuard([] { QThreadPool::globalInstance()->reserveThread(); });
        Loaded loaded;
        g_autoptr(GMainContext) context = g_main_context_new();
        runIn(context, [&] { loaded = Exchange::load(items, asks, cancellable.get()); });
        return loaded;
    });
    if (loaded.connection)
        connection_ = loaded.connection;
    for (qsizetype i = 0; i < loaded.answers.size(); ++i) {
        if (changesOf(items[i]) == changes[i])
            known_[items[i]] = {changes[i], loaded.answers[i]};
    }
    if (loaded.status == KeychainStatus::Done) {
        silentUntil_ = 0s;
        hidesSecrets_ = false;
    }
    co_return loaded.status;
}

std::unique_ptr<QObject> DesktopKeychain::watchForService(std::function<void()> arrived)
{
    return watchForKeyring(QDBusConnection::sessionBus(), std::move(arrived));
}
