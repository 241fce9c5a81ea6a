#include "TAVICore/brand/BrandConfig.h"

#include "Platform/process/Program.h"
#include "Platform/world/World.h"

#include <QJsonObject>

namespace {

/// Puts settings in the place of defaults, where they are usable.
class Settings {
public:
    explicit Settings(const QJsonObject &settings) : settings_(settings) {}

    /// Empty where the setting is none, or names a variable that the build left unexpanded.
    QString text(const char *key) const
    {
        const QString text = settings_[key].toString();
        return text.startsWith("$(") ? QString() : text;
    }
    void read(const char *key, QString &field) const
    {
        if (const QString text = this->text(key); !text.isEmpty())
            field = text;
    }
    void read(const char *key, bool &field) const
    {
        if (const QString text = this->text(key).toUpper(); !text.isEmpty())
            field = text == "YES" || text == "TRUE" || text == "1";
        else
            field = settings_[key].toBool(field);
    }
    void read(const char *key, QUrl &field) const
    {
        const QString text = this->text(key);
        if (const QUrl url(text); text.startsWith("https:") && !url.host().isEmpty())
            field = url;
    }

private:
    const QJsonObject &settings_;
};

struct CurrentBrand {
    BrandConfig config{Program::shared().settings};
};

} // namespace

/// The host in the form in which hosts are compared. What is no name, such as an address in brackets, stays as it is.
static QString encodedHost(const QString &host)
{
    const auto name = QUrl::toAce(host);
    return name.isEmpty() ? host : QString::fromLatin1(name);
}

BrandConfig::BrandConfig(const QJsonObject &settings)
{
    const Settings brand(settings);
    brand.read("Code", code);
    brand.read("AppGroup", appGroup);
    brand.read("ZuriruBundleID", zuriruBundleID);
    brand.read("KeychainSharedAuth", keychainSharedAuth);
    brand.read("TeamID", teamID);
    brand.read("VPNProfileName", vpnProfileName);
    brand.read("URLScheme", urlScheme);
    brand.read("URLSchemeApp", urlSchemeApp);
    brand.read("PartnerBaseURL", partnerBaseURL);
    brand.read("AppBundleID", appBundleID);
    if (!QUrl(brand.text("APIBaseURL")).host().isEmpty())
        apiBaseURL = brand.text("APIBaseURL");
    brand.read("APIOrigin", apiOrigin);
    for (const auto &host : brand.text("APIFallbackHosts").toLower().split(','))
        if (!host.trimmed().isEmpty())
            apiFallbackHosts << encodedHost(host.trimmed());
    apiKeyPins = settings["APIKeyPins"].toVariant().toStringList();
    if (const auto suffixes = settings["PlaceholderEmailSuffixes"].toVariant().toStringList(); !suffixes.isEmpty())
        placeholderEmailSuffixes = suffixes;
    const auto keys = settings["DocumentKeys"].toObject();
    for (auto key = keys.begin(); key != keys.end(); ++key)
        documentKeys[key.key()] = key->toString();
    brand.read("APIHostsMirror", apiHostsMirror);

    const QString mode = brand.text("AuthMode");
    if (mode == "partnerToken")
        authMode = BrandAuthMode::partnerToken;
    else if (mode == "code")
        authMode = BrandAuthMode::code;

    brand.read("ServiceChannel", serviceChannelEnabled);
    brand.read("QR", qrEnabled);
    brand.read("AIChat", aiChatEnabled);
    brand.read("Telemetry", telemetryEnabled);

    brand.read("WebsiteURL", websiteURL);
    brand.read("AccountDeletionURL", accountDeletionURL);
    brand.read("TermsURL", termsURL);
    brand.read("PrivacyURL", privacyURL);
    brand.read("SupportURL", supportURL);
    brand.read("CabinetURL", cabinetURL);
    brand.read("TelegramURL", telegramURL);
}

const BrandConfig &BrandConfig::current()
{
    return World::shared<CurrentBrand>().config;
}

bool BrandConfig::isOwnServerLabel(const QString &label)
{
    return !label.isEmpty() && (label.startsWith("TAVI") || label == current().vpnServerLabel());
}
