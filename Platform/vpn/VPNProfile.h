#pragma once

class JsonFields;

/// What the VPN service keeps of a profile.
struct VPNSettings {
    QString name;
    QString serverAddress;
    /// The identifier of the extension that runs the tunnel, as the brand names it.
    QString provider;
    /// The provider's own; the service doesn't look inside.
    QMap<QString, QString> configuration;
    bool isEnabled = true;
    /// Armed: the service raises the tunnel whenever it is down and any network is there.
    bool isOnDemandEnabled = false;
    bool excludeLocalNetworks = false;

    bool operator==(const VPNSettings &) const = default;
    void fields(JsonFields &json);
};

/// One program's copy of a profile, to be changed and handed to VPNClient::save(). It remembers what it was
/// loaded with, so that a save writes only what this copy changed.
class VPNProfile : public VPNSettings {
public:
    /// A new profile, which the service learns of by its first save.
    VPNProfile() = default;
    VPNProfile(QString id, const VPNSettings &stored) : VPNSettings(stored), id_(std::move(id)), stored_(stored) {}

    /// Empty until it was saved.
    const QString &id() const { return id_; }
    /// The fields that differ from what was loaded, under their keys.
    QJsonObject changes() const;

private:
    QString id_;
    VPNSettings stored_;
};
