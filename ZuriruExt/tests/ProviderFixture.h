#pragma once

#include "Platform/defaults/Defaults.h"
#include "Platform/json/Json.h"
#include "Platform/testing/RecordedLog.h"
#include "Platform/testing/TestEngine.h"
#include "TAVICore/brand/AppGroup.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"
#include "TAVICore/testing/ServiceTest.h"
#include "TAVICore/tunnel/TunnelConfigFile.h"
#include "ZuriruExt/provider/PacketZuriruProvider.h"

/// Keeps what a provider asks of its process.
struct RecordingHost final : TunnelHost {
    const VPNSettings &profile() const override { return settings; }
    void cancel(std::optional<VPNError> error) override { cancels << (error ? error->text : "no error"); }
    void setReasserting(bool is) override { isReasserting = is; }
    void setNetworkSettings(std::optional<NetworkSettings> given) override { networkSettings = given; }

    VPNSettings settings;
    QStringList cancels;
    bool isReasserting = false;
    std::optional<NetworkSettings> networkSettings;
};

/// The whole provider, between a host, an engine and a service that the test speaks for.
class ProviderFixture : public ServiceTest {
protected:
    static inline const QString own = "tt://ann:hunter2@192.0.2.1:443?sni=own.example";
    static inline const QString assigned = "tt://ann:hunter2@192.0.2.2:443?sni=assigned.example";
    static inline const QString channel = "tt://shared-account:secret@192.0.2.3:443?sni=channel.example";
    static inline const EnginePlugin::Error rejection{EnginePlugin::errorDomain, 0, "bad document"};
    static inline const EnginePlugin::Error refusal{EnginePlugin::errorDomain, 2, "Connection refused"};

    ProviderFixture()
    {
        Program::shared().settings["ServiceAccountMarkers"] = QJsonArray{"shared-account"};
        TunnelConfigFile::write(own);
    }

    /// The error of the start, if it fails.
    std::optional<VPNError> raise(TunnelOptions options = {})
    {
        try {
            await(provider.start(std::move(options)));
        } catch (const VPNError &error) {
            return error;
        }
        return std::nullopt;
    }
    void lower() { await(provider.stop(StopReason::userInitiated)); }

    /// The setting as it is written in the engine's last document.
    QString setting(const QString &key) const
    {
        const QRegularExpression line("^" + key + " = (.*)$", QRegularExpression::MultilineOption);
        return line.match(engine.documents.value(engine.documents.size() - 1)).captured(1);
    }

    /// Entries 1 and 2 serve one location, entry 3 another.
    static void storeEntries()
    {
        const auto entry = [](qint64 id, const QString &group) {
            return VPNEntry{.id = id,
                            .group = group,
                            .name = QString("n%1.example").arg(id),
                            .addresses = {QString("198.51.100.%1:443").arg(id), QString("[2001:db8::%1]:443").arg(id)}};
        };
        VPNEntries::shared().enabled = true;
        VPNEntries::shared().save({.v = 5,
                                   .credentials = VPNEntriesCredentials{"user", "entry-secret"},
                                   .entries = {entry(1, "de"), entry(2, "DE"), entry(3, "fr")},
                                   .order = {3, 1, 2}});
    }
    static QString entryLink(int id)
    {
        return QString("tt://n%1.example:443?addrs=198.51.100.%1:443&entry=%1").arg(id);
    }

    /// Signs in, and lets the service answer the ask for a replacement node.
    void answerAsks(const TestAnswer &answer)
    {
        SharedAuthKeychain::saveToken("token");
        service.answer = [answer](const Request &request) { return isAsk(request) ? answer : TestAnswer{404}; };
    }
    static TestAnswer replacement() { return {.body = printJson(QJsonObject{{"config", assigned}})}; }
    static bool isAsk(const Request &request) { return request.url.contains("nodeUnreachable=1"); }
    qsizetype asks() const { return std::ranges::count_if(service.requests, isAsk); }

    bool hasLogged(const QString &words) const { return !log.lines().filter(words).isEmpty(); }

    /// Waits until the service has heard of a transition with these fields.
    bool reported(const QJsonObject &fields) const
    {
        const auto matches = [&](const Request &request) {
            const auto body = tryDecode<QJsonObject>(request.body.value_or("")).value_or(QJsonObject());
            return std::ranges::all_of(fields.keys(), [&](const QString &key) { return body[key] == fields[key]; });
        };
        return waitUntil([&] { return std::ranges::any_of(service.requests, matches); });
    }

    const RecordedLog log;
    TestEngine engine{world};
    RecordingHost host;
    PacketZuriruProvider provider{host};
};
