#pragma once

#include "Platform/time/Clock.h"

#include <QJsonObject>

/// What a program knows of itself and of the machine it runs on. A test changes what it needs:
///
///     Program::shared().preferredLanguages = {"de-DE"};
struct Program {
    Program();
    static Program &shared();
    /// What the build wrote down, also before there is a World: "version", "build", the brand's short "name", which
    /// names its files, and as "brand" its file in brands/.
    static QJsonObject builtIn();
    /// Opens the program's log under this name, mostly its identifier; the first thing in main(). The first lines say
    /// which settings count.
    static void beginLog(const QString &name = ownIdentifier());

    /// The brand's settings: compiled in from brands/ (see brands/README.md), a deployment's own laid over them.
    QJsonObject settings;
    /// Where the deployment's own came from, and their keys; empty without any.
    QString deployedSettings;
    /// What people see the brand called, where that isn't what the texts call it.
    QString name;
    /// "com.tavione.vpn"; each program of the brand has its own.
    QString identifier;
    /// The application's identifier, whichever program asks.
    QString brandIdentifier;
    /// The identifiers of the small programs that the application brings along, by the names of their files.
    QJsonObject extensions;
    /// Whether this is one of them.
    bool isExtension;
    QString version;
    QString build;
    /// On the clock of uptime.
    Seconds startedAt;

    QString machineModel;
    /// Always three numbers, "12.5.0".
    QString osVersion;
    /// The same version as the system writes it, "12".
    QString reportedOSVersion;
    QString computerName;
    /// The most wanted first, "de-DE", "en"; never empty.
    QStringList preferredLanguages;

private:
    static QString ownIdentifier();
};
