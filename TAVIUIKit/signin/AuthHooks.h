#pragma once

#include "Platform/tasks/Task.h"

enum class SignInWay;

/// How the application takes part in the doors, which know nothing of it. It sets these once, at its launch.
struct AuthHooks {
    static AuthHooks &shared();

    /// Looks for a way to the service before a door's request. False when there is neither a direct one nor the
    /// service channel; throws TaskCancelled when the person refuses what it needs.
    std::function<Task<bool>()> preflight;
    /// Whether the service is silent on the direct way.
    std::function<Task<bool>()> reachabilityProbeHook;
    /// Is told before onServerUnreachable is asked.
    std::function<void()> onServerUnreachableWillRetry = [] {};
    /// These look for another way to a silent service; true when there is one. E-mail doors prefer the quiet hook.
    std::function<Task<bool>()> onServerUnreachable, onServerUnreachableQuiet;
    /// Is told whether the service answered on the way that onServerUnreachable was asked for.
    std::function<void(bool)> onServerUnreachableDidFinish = [](bool) {};
    /// Takes the place of the error line when no answer came. `retry` presses the door again, or is empty.
    std::function<void(std::function<void()> retry)> authUnreachableHandler;
    /// Hands a failure to it. False when the screen must show an error line: an answer came, or there is no handler.
    bool handOn(const std::exception_ptr &error, const std::function<void()> &retry = {}) const;

    /// Where older builds kept the device's identity, which the guest door takes over.
    QStringList legacyMigrationServices;

    std::function<bool()> consentSatisfied = [] { return true; };
    std::function<void(SignInWay)> onConsentMissing = [](SignInWay) {};

    std::function<void(SignInWay)> onAuthTapped = [](SignInWay) {};
    /// These are called before and after each attempt to sign in.
    std::function<void()> onAuthBegin = [] {}, onAuthEnd = [] {};
    std::function<void(const std::optional<QString> &)> onAuthProgressNote = [](const auto &) {};
    /// Is called when an Apple ID was linked to the account. Sign-ins are reported by the core instead.
    std::function<void()> onAppleLinked = [] {};
    /// Is told of an attempt that didn't succeed. The outcome is "cancelled", or "failed" with a reason.
    std::function<void(SignInWay, const QString &outcome, const std::optional<QString> &reason)> onAuthFailure =
        [](SignInWay, const auto &, const auto &) {};
};
