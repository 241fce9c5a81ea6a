#pragma once

/// Desktops that lay windows side by side, and give the focus to the one under the pointer. They are known by their
/// sockets: the variables alone may be left of another session.
namespace TilingDesktop {

inline bool isSway()
{
    return QFileInfo::exists(qEnvironmentVariable("SWAYSOCK"));
}
inline bool isSwayOrI3()
{
    return isSway() || QFileInfo::exists(qEnvironmentVariable("I3SOCK"));
}

} // namespace TilingDesktop
