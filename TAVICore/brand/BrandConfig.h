#pragma once

#include <QUrl>

class QJsonObject;

/// How people of a brand sign in: in the service's own ways, with a partner's token, or with a code.
enum class BrandAuthMode { tavi, partnerToken, code };

/// What makes a brand of the product, the same in all its programs. Read from Program::settings, under the
/// names in BrandConfig.cpp; what is missing or unusable there has the value given here.
struct BrandConfig {
    explicit BrandConfig(const QJsonObject &settings);
    static const BrandConfig &current();

    QString code = "tavi";
    QString appGroup = "group.com.tavione.vpn";
    QString zuriruBundleID = "com.tavione.vpn.zuriru";
    QString keychainSharedAuth = "com.tavione.shared.auth";
    QString teamID = "TAVIONE001";
    QString vpnProfileName = "TaviLink";
    QString urlScheme = "tavione";
    QString urlSchemeApp = "tavi-vpn";

    /// A brand without a service of its own has no more than this name, which never resolves.
    static constexpr auto defaultAPIBaseURL = "https://api.tavione.invalid/api/mobile";
    QString apiBaseURL = defaultAPIBaseURL;
    /// Where the service has what stands outside of the base URL; empty for the host alone, on the usual port.
    QString apiOrigin;
    QStringList apiFallbackHosts;
    /// How the service is recognised: the pins of keys in its certificates' chains, and the keys that sign its
    /// documents, by their ids.
    QStringList apiKeyPins;
    QMap<QString, QString> documentKeys;
    /// A copy of the service's signed list of hosts, outside of these hosts.
    QUrl apiHostsMirror;
    /// Endings of the addresses that the service makes up for accounts without one (see PlaceholderEmail).
    QStringList placeholderEmailSuffixes = {"@l.tavione.invalid", "@light.tavione.invalid", "@apple.tavione.invalid",
                                            "@telegram.tavione.invalid", "@merged.tavione.invalid"};
    QString partnerBaseURL;
    /// Sent to the service with each request; see stampAppBundle().
    QString appBundleID;

    BrandAuthMode authMode = BrandAuthMode::tavi;
    /// This build has a service channel at all, whatever the brand makes of it.
    static constexpr bool serviceChannelCompiledIn = true;
    bool serviceChannelEnabled = true;
    bool qrEnabled = true;
    bool aiChatEnabled = true;
    bool telemetryEnabled = true;

    /// Where the service explains itself; the default never resolves.
    QUrl websiteURL{"https://www.tavione.invalid"};
    /// Pages on the web, always https; empty where the brand has none.
    QUrl accountDeletionURL, termsURL, privacyURL, supportURL, cabinetURL, telegramURL;

    QString keychainSharedAuthGroup() const { return teamID + "." + keychainSharedAuth; }
    /// The name of our server in the system's VPN settings.
    QString vpnServerLabel() const { return code == "tavi" ? "TAVI VPN location" : vpnProfileName; }
    /// Whether a VPN profile or server of this name is ours.
    static bool isOwnServerLabel(const QString &label);
};
