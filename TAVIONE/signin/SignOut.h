#pragma once

/// Takes all off this installation that ties it to the account, publishes that nobody is signed in, and posts
/// UserDidLogout. The device's identity and the preferences stay. Unless the account was deleted, nothing signs the
/// device in silently from then on.
void signOut(bool accountDeleted = false);
