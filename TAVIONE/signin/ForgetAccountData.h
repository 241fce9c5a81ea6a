#pragma once

/// Forgets what the application's features keep of the person, in stores and in memory, so that whoever comes next
/// finds none of it. For a sign-out and a switch of account; tokens and the connection are not its business.
void forgetAccountData();
