// Nothing but the precompiled header, which all modules share.
