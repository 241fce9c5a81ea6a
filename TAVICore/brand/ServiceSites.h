#pragma once

/// Where the service is found on the web and in a messenger. Each is a list among a deployment's settings, in lower
/// case here, and may be empty.
struct ServiceSites {
    /// The domain of the brand's website, without "www.".
    static QString websiteDomain();
    /// "ServiceDomains", with all that lies below them; without the setting, the website's.
    static QStringList domains();
    /// "MessengerHosts", the first of which has a page for each of the service's "MessengerHandles".
    static QStringList messengerHosts();
    static QStringList messengerHandles();
    /// "ProblemReportHosts": where support may send a person whose system is at fault.
    static QStringList problemReportHosts();

    /// The website and the assistant speak fewer languages than the application: this one, or else "en".
    static QString language(const QString &wanted);
};
