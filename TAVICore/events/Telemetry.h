#pragma once

/// Which screen the person sees, as the client events tell it.
class Telemetry {
public:
    static Telemetry &shared();

    static void screen(const QString &name);
    static void sessionEnd();

private:
    QString current_ = "launch";
};
