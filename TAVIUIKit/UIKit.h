#pragma once

class QQmlEngine;

/// Makes `import TAVIUIKit` work in an engine.
void installUIKit(QQmlEngine &engine);
