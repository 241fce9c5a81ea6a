#pragma once

class QQuickWindow;

/// Calls `follow` when the scale of a screen has changed or a screen is gone, and the desktop has moved and resized the
/// windows as it likes. They have kept their pixels, or their share of the screen, and are too large or cut off.
void whenScaleChanges(QQuickWindow &window, const std::function<void()> &follow);
