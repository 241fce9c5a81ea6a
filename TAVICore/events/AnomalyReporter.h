#pragma once

/// What should never happen and yet does: logged, and handed to whoever reports it.
struct AnomalyReporter {
    using Fields = QMap<QString, QString>;

    static AnomalyReporter &shared();
    static void report(const QString &name, const Fields &fields = {});

    /// Set by the application, which turns anomalies into client events.
    std::function<void(const QString &name, const Fields &fields)> sink;
};
