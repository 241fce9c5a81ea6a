#pragma once

/// Desktops that lay windows side by side, and give the focus to the one under the pointer. They are known by answering
/// at their sockets: the variables may be left of another session, and the sockets too, if that has crashed.
namespace TilingDesktop {

bool isSway();
bool isSwayOrI3();

} // namespace TilingDesktop
