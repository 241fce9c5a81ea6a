#pragma once

/// An e-mail or web address as machines read it, whatever it was typed with or pasted from: input methods write
/// full-width signs, and "。" for a dot, and marks of direction come along unseen.
QString plainAddress(QString text);
