#pragma once

/// Takes all off this installation that ties it to the account, publishes that nobody is signed in, and posts
/// UserDidLogout. The device's identity and the preferences stay. Unless the account was deleted, nothing signs the
/// device in silently from then on.
void signOut(bool accountDeleted = false);

/// Whether the service still knows this device as part of the account that was left, so that signing in as a guest
/// would lead back into it.
bool isDeviceSignedOutOfAccount();
