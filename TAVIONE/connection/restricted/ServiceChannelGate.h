#pragma once

#include "Platform/tasks/Task.h"

/// Decides whether the built-in service channel may be raised: for an installation without an account, for a person
/// stuck at sign-in, and for one whose configuration is lost. Every decision is a client event.
struct ServiceChannelGate {
    enum class Purpose {
        registration,
        signIn,
        restrictedAreaInit,
        subscriptionRecovery,
        repairButton,
        connectFallback,
        configLost,
    };

    static bool allows(Purpose purpose);
    /// Whether the service might say something else through the channel than it did to a request that failed. Its own
    /// refusal is the same on every way, and no reason to raise a channel.
    static bool mayChange(const std::exception_ptr &failure);
    /// Whether a signed-in person whose configuration fetch ended in this error may raise the channel. A yes counts as
    /// a raise.
    static bool allowsConfigLost(const std::exception_ptr &error);
    /// Tries the person's own tunnel, raising it if need be. True when the service answers through it, so that no
    /// channel is needed; otherwise allows() lets them sign in or repair for two minutes, unless they switched off.
    static Task<bool> allowsForSession();

    static void recordAccountEstablished();
    static void clearAccountRecord();

    /// Whether the installation has been through the sign-in screen once.
    static bool hasPassedSignInScreen();
    static void markPassedSignInScreen(bool hasPassed);

    /// True from the person's own sign-out until the next sign-in.
    static bool signedOutDeliberately();
    static void markSignedOutDeliberately(bool signedOut);
    /// The same by the marker file alone, which a sign-in also removes where the settings take nothing.
    static bool hasSignedOutMarker();
};

const QStringList &textsOf(ServiceChannelGate::Purpose);
