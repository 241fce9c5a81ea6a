#pragma once

/// Takes all off this installation that ties it to the account, publishes that nobody is signed in, and posts
/// UserDidLogout. The preferences stay. After a plain sign-out the device's identity stays too, and nothing signs the
/// device in silently from then on; after a deletion the identity and the VPN profile go, as before a first start.
void signOut(bool accountDeleted = false);

/// Finishes a sign-out in the middle of which the last run ended, if there is one.
void finishInterruptedSignOut();
/// Gives up an unfinished sign-out, because somebody has signed in since.
void dropInterruptedSignOut();

/// Whether the service still knows this device as part of an account with other ways to sign in, so that signing in
/// as a guest would lead back into it.
bool isDeviceSignedOutOfAccount();
