#include "Platform/keychain/KeyringQuestion.h"

#include "Platform/tasks/BusCall.h"

#include <QDBusError>
#include <QDBusObjectPath>

namespace {

constexpr auto service = "org.freedesktop.secrets";
constexpr auto root = "/org/freedesktop/secrets";
constexpr auto serviceInterface = "org.freedesktop.Secret.Service";
constexpr auto promptInterface = "org.freedesktop.Secret.Prompt";
constexpr auto kdeModule = "/modules/kwalletd5";
constexpr auto kdeInterface = "org.kde.KWallet";

QDBusMessage messageTo(const QString &path, const QString &interface, const QString &method,
                       const QVariantList &arguments = {})
{
    auto message = QDBusMessage::createMethodCall(service, path, interface, method);
    message.setArguments(arguments);
    return message;
}

/// What KDE's keyring answers to a question of its own; nothing where the running keyring is another.
Task<QVariant> kdeAnswer(QDBusConnection bus, QString method, QVariantList arguments = {})
{
    auto question = messageTo(kdeModule, kdeInterface, method, arguments);
    question.setAutoStartService(false);
    const auto reply = co_await answerTo(question, bus);
    co_return reply.type() == QDBusMessage::ReplyMessage ? reply.arguments().value(0) : QVariant();
}

/// Then it ends as soon as it is called, and the bus waits for it in vain.
bool isKDESwitchedOff()
{
    const QSettings wishes(QStandardPaths::locate(QStandardPaths::GenericConfigLocation, "kwalletrc"),
                           QSettings::IniFormat);
    return !wishes.value("Wallet/Enabled", true).toBool();
}

QDBusMessage creationOf(const QString &name)
{
    const QVariantMap properties{{"org.freedesktop.Secret.Collection.Label", name}};
    return messageTo(root, serviceInterface, "CreateCollection", {properties, "default"});
}

QString objectIn(const QDBusMessage &reply, int place)
{
    return reply.arguments().value(place).value<QDBusObjectPath>().path();
}

} // namespace

Task<KeychainStatus> openKeyring(QDBusConnection bus, QString window, bool mayMake)
{
    const auto search = messageTo(root, serviceInterface, "ReadAlias", {"default"});
    const auto isMissing = [](const QDBusMessage &reply) {
        return QDBusError(reply).type() == QDBusError::ServiceUnknown;
    };
    auto known = co_await answerTo(search, bus);
    if (isMissing(known) && !isKDESwitchedOff()) {
        // An automatic login doesn't start KDE's keyring, and only a call by its own name does.
        co_await answerTo(QDBusMessage::createMethodCall("org.kde.kwalletd5", kdeModule, kdeInterface, "isEnabled"),
                          bus);
        known = co_await answerTo(search, bus);
    }
    if (isMissing(known))
        co_return KeychainStatus::Missing;
    if (known.type() != QDBusMessage::ReplyMessage)
        co_return KeychainStatus::Unavailable;

    QDBusMessage request;
    if (const QDBusObjectPath keyring(objectIn(known, 0)); keyring.path() != "/") {
        // GNOME's keyring names the one that a new account's first login has made, but has no object for it until the
        // next: it would "open" that one, and keep nothing.
        const auto state = messageTo(keyring.path(), "org.freedesktop.DBus.Properties", "Get",
                                     {"org.freedesktop.Secret.Collection", "Locked"});
        if (QDBusError(co_await answerTo(state, bus)).type() == QDBusError::UnknownMethod)
            co_return KeychainStatus::AfterLogin;
        request = messageTo(root, serviceInterface, "Unlock", {QVariant::fromValue(QList{keyring})});
    } else if (!mayMake) {
        co_return KeychainStatus::Unavailable;
    } else {
        const auto wallets = co_await kdeAnswer(bus, "wallets");
        // A wallet that was made in this session is offered from the next login on.
        if (!wallets.toStringList().isEmpty())
            co_return KeychainStatus::AfterLogin;
        // KDE's login opens the wallet of this name alone, and GNOME's question offers to open the other from then on.
        request = creationOf(wallets.isValid() ? "kdewallet" : "Login");
    }
    const auto reply = co_await answerTo(request, bus);
    if (reply.type() != QDBusMessage::ReplyMessage)
        co_return KeychainStatus::Unavailable;
    const auto question = objectIn(reply, 1);
    if (question == "/")
        co_return KeychainStatus::Done;
    KeyringQuestion prompt(bus, question, request.member() == "CreateCollection");
    co_return co_await prompt.ask(window);
}

Task<bool> opensUnasked(QDBusConnection bus)
{
    const auto wallet = co_await kdeAnswer(bus, "networkWallet");
    co_return wallet.isValid() && (co_await kdeAnswer(bus, "isOpen", {wallet})).toBool();
}

std::unique_ptr<QObject> watchForKeyring(const QDBusConnection &bus, std::function<void()> arrived)
{
    auto watcher = std::make_unique<QDBusServiceWatcher>(service, bus, QDBusServiceWatcher::WatchForRegistration);
    QObject::connect(watcher.get(), &QDBusServiceWatcher::serviceRegistered, std::move(arrived));
    return watcher;
}

KeyringQuestion::KeyringQuestion(const QDBusConnection &bus, QString path, bool makesKeyring)
    : bus_(bus),
      path_(std::move(path)),
      makesKeyring_(makesKeyring),
      service_(service, bus, QDBusServiceWatcher::WatchForUnregistration)
{
    bus_.connect(service, path_, promptInterface, "Completed", this, SLOT(noteAnswer(QDBusMessage)));
    connect(&service_, &QDBusServiceWatcher::serviceUnregistered, this,
            [this] { answer_.finish(KeychainStatus::Unavailable); });
}

KeyringQuestion::~KeyringQuestion()
{
    if (makesKeyring_ && !answer_.isDone())
        bus_.send(messageTo(path_, promptInterface, "Dismiss"));
}

Task<KeychainStatus> KeyringQuestion::ask(QString window)
{
    const auto shown = co_await answerTo(messageTo(path_, promptInterface, "Prompt", {window}), bus_);
    if (shown.type() != QDBusMessage::ReplyMessage)
        answer_.finish(KeychainStatus::Unavailable);
    co_return co_await answer_;
}

void KeyringQuestion::noteAnswer(const QDBusMessage &answer)
{
    const bool isDismissed = answer.arguments().value(0).toBool();
    answer_.finish(isDismissed ? KeychainStatus::Declined : KeychainStatus::Done);
}

// Here, so that it doesn't bring the library's other objects, and with them the windows, into a small program.
#include "moc_KeyringQuestion.cpp"
