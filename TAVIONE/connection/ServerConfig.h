#pragma once

class JsonFields;

/// The protocols that a tunnel can speak.
enum class VPNProtocolType { trusttunnel };
const QStringList &textsOf(VPNProtocolType);

/// One server of the list that the application keeps from run to run.
struct ServerConfig {
    QString id;
    QString name;
    QString country;
    QString countryCode;
    QString address;
    QString protocolType;
    bool isFavorite = false;

    void fields(JsonFields &json);
};

/// Reads the stored list of servers; empty when it is missing or damaged.
QList<ServerConfig> loadCachedServers();
