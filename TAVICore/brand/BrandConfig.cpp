/*
 * Builds the brand's configuration by laying a deployment's settings over the defaults in the
 * header. The constructor reads through Settings, whose read functions leave a field untouched
 * when its setting is missing or unusable. current() gives the one configuration made from the
 * program's settings, and the other brand helpers start from it.
 */
#include "TAVICore/brand/BrandConfig.h"

#include "Platform/process/Program.h"
#include "Platform/world/World.h"
#include "TAVICore/log/AppLogger.h"

#include <QJsonObject>

namespace {

/// Puts settings in the place of defaults, where they are usable.
class Settings {
public:
    explicit Settings(const QJsonObject &settings) : settings_(settings) {}

    /// Empty where the setting is none, or names a variable that the build left unexpanded.
    QString text(const char *key) const
    {
        // A value that isn't a string comes out empty as well, which the bool version of read()
        // relies on.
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
        // Text wins over a JSON boolean: "yes" and "1" give true, and any other text, such as
        // "on", gives false. A real boolean has no text and is read in the else branch, where a
        // missing value keeps the default.
        if (const QString text = this->text(key).toUpper(); !text.isEmpty())
            field = text == "YES" || text == "TRUE" || text == "1";
        else
            field = settings_[key].toBool(field);
    }
    /// Where a request may go: tokens travel in them, and never in plain text.
    void readURL(const char *key, auto &field) const
    {
        const QString text = this->text(key);
        if (text.startsWith("https://") && !QUrl(text).host().isEmpty())
            field = std::remove_reference_t<decltype(field)>(text);
        else if (!text.isEmpty())
            AppLogger::app.error("The setting \"%s\" is ignored: it must begin with \"https://\" and name a host", key);
    }

private:
    // Only a reference, so the JSON object must outlive this reader.
    const QJsonObject &settings_;
};

// BrandConfig can't be made without arguments; this wrapper can, and supplies the program's
// settings.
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
    brand.readURL("APIBaseURL", apiBaseURL);
    brand.readURL("APIOrigin", apiOrigin);
    // "A.example, ,b.example" gives two hosts, "a.example" and "b.example": blanks are dropped,
    // and case and spaces don't count.
    for (const auto &host : brand.text("APIFallbackHosts").toLower().split(','))
        if (!host.trimmed().isEmpty())
            apiFallbackHosts << encodedHost(host.trimmed());
    // Assigned outright, so a missing setting leaves no pins. The suffixes below differ: an empty
    // list there keeps the defaults.
    apiKeyPins = settings["APIKeyPins"].toVariant().toStringList();
    if (const auto suffixes = settings["PlaceholderEmailSuffixes"].toVariant().toStringList(); !suffixes.isEmpty())
        placeholderEmailSuffixes = suffixes;
    const auto keys = settings["DocumentKeys"].toObject();
    for (auto key = keys.begin(); key != keys.end(); ++key)
        documentKeys[key.key()] = key->toString();
    brand.readURL("APIHostsMirror", apiHostsMirror);

    // Any other text, including a misspelt mode, leaves the default way of signing in.
    const QString mode = brand.text("AuthMode");
    if (mode == "partnerToken")
        authMode = BrandAuthMode::partnerToken;
    else if (mode == "code")
        authMode = BrandAuthMode::code;

    brand.read("ServiceChannel", serviceChannelEnabled);
    brand.read("QR", qrEnabled);
    brand.read("AIChat", aiChatEnabled);
    brand.read("Telemetry", telemetryEnabled);

    brand.readURL("WebsiteURL", websiteURL);
    brand.readURL("AccountDeletionURL", accountDeletionURL);
    brand.readURL("TermsURL", termsURL);
    brand.readURL("PrivacyURL", privacyURL);
    brand.readURL("SupportURL", supportURL);
    brand.readURL("CabinetURL", cabinetURL);
    brand.readURL("TelegramURL", telegramURL);
}

const BrandConfig &BrandConfig::current()
{
    return World::shared<CurrentBrand>().config;
}

bool BrandConfig::isOwnServerLabel(const QString &label)
{
    // The prefix counts under every brand and is case-sensitive: "TAVI VPN location" matches it,
    // while "TaviLink" is ours only if it equals the current brand's label.
    return !label.isEmpty() && (label.startsWith("TAVI") || label == current().vpnServerLabel());
}
