#pragma once

#include "DevService/Catalogue.h"
#include "DevService/Memory.h"
#include "DevService/engine/NodeLine.h"
#include "TAVICore/testing/DocumentSigner.h"

#include <QTcpSocket>

/// Something that goes wrong until it is taken back.
struct Trouble {
    /// One of the hosts, and the beginning of a path as in Operations; empty for all.
    QString host;
    QString path;
    /// Only while no tunnel carries traffic, as where the service is blocked.
    bool direct = false;
    /// Never answers.
    bool silent = false;
    /// In seconds.
    double delay = 0;
    /// Ends the connection after so many bytes of the body.
    std::optional<qint64> cutAfter;
    /// Answers this, and does nothing of what was asked.
    std::optional<int> status;
    std::optional<QString> code;
    std::optional<QString> error;
    /// Makes it the stand-in engine's trouble instead; `host` is then an entry's name.
    std::optional<EngineTrouble> engine;

    void fields(JsonFields &json);
};

/// The service in small: it answers the API's operations over HTTPS on this machine, with all that it knows in
/// memory. Tests of the API run against it, and `./run` starts it for a brand without a service.
///
///     TestWorld world;
///     DevService service; // the brand's service from now on, so before anybody asks for the brand
///     service.troubles = {{.path = "/vpn/config", .status = 503}};
///
/// A running program takes them too, until they are deleted there:
///
///     curl -k https://localhost:PORT/dev/trouble -d '{"path": "/vpn/config", "status": 503}'
///     curl -k https://localhost:PORT/dev/trouble -d '{"engine": "silent"}'
///     curl -k https://localhost:PORT/dev/trouble -d '{"silent": true, "direct": true}'   # calls for the channel
class DevService {
public:
    /// The main host, and the one to fall back on.
    static inline const QStringList hosts = {"localhost", "127.0.0.2"};

    explicit DevService(const Memory &memory = Memory());

    /// What a later run needs in order to be the same service.
    Memory memory() const;
    /// The path of the build's stand-in engine.
    static QString engine();

    /// "https://localhost:40123"
    QString origin() const { return servers_.front()->url(""); }
    /// How often a path was asked for; all of them for an empty one.
    int asked(const QString &path) const;
    /// The names of the entries to which a stand-in engine has a tunnel.
    QStringList tunnels() const;
    /// "trusttunnel://…"
    QString configLink(const Accounts::Account &account, const VPNEntry &entry) const;
    /// Gives the brand a service account, and so a service channel, on a node named as its address: "127.0.0.1".
    void lendServiceAccount() const;
    /// Makes it the service, with that account, and the stand-in their engine, for all programs that are started from
    /// here afterwards.
    void handOver(const QDir &folder, bool withEngine = true) const;
    /// The same for a service that another process has handed over in this folder.
    static void joinOther(const QDir &folder);

    const TestAuthority authority;
    const DocumentSigner signer;
    /// What the service knows from the beginning: content.json.
    const QJsonObject content;
    Catalogue catalogue;
    Accounts accounts;
    /// By address, in lower case. Nothing is sent: see mail().
    QMap<QString, Memory::EmailCode> emailCodes;
    QList<Trouble> troubles;
    /// The address of everybody who comes without a tunnel.
    QString callersAddress = "192.88.99.7";
    /// Called after each operation.
    std::function<void()> answered = [] {};

private:
    /// By which two devices come into one account.
    struct JoinCode {
        QString token;
        QString shortCode;
        /// The configToken of the one that shows it.
        QString account;
        QDateTime end;
    };

    void addFixedReplies();
    void becomeTheBrandsService() const;
    TestAnswer answer(const QString &host, const Request &request);
    TestAnswer perform(const Request &request);

    // Each in the file of its subject.
    void addSignIn();
    void addIdentityProvider();
    void addEmailCodes();
    void addJoining();
    JoinCode joinCode(const Call &call) const;
    void addAccount();
    void addVPN();
    void addLocations();
    void addProtection();
    void addBypass();
    void addChat();
    void addNodes();
    void openTunnel(const Request &request, QTcpSocket &line);
    bool admits(const QString &credentials);
    bool hasCarryingTunnel() const;
    std::optional<EngineTrouble> troubleAt(const QString &node) const;

    /// Shows on the terminal what the service would mail.
    static void mail(const QString &address, const QString &text);
    /// Signs in, and hands over the person's tunnel configuration.
    AuthResponse welcome(Accounts::Account &account, const Call &call, const QString &conflict = "EMAIL_TAKEN");
    static VPNEntriesCredentials credentialsOf(const Accounts::Account &account);
    QJsonObject signDocuments() const;

    const Memory atStart_;
    /// The lists of hosts and of entries in reserve, which ride on replies.
    const QJsonObject documents_;
    QList<JoinCode> joinCodes_;
    QList<std::pair<QString, QPointer<QTcpSocket>>> tunnels_;
    Operations operations_;
    std::vector<std::unique_ptr<TestServer>> servers_;
};
