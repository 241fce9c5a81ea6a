#pragma once

#include <QQmlEngine>

/// Makes `import TAVIUIKit` work in an engine.
void installUIKit(QQmlEngine &engine);

/// Hands markup the world's own instance of a service, where Qt would make a second one. For the `create()` of a
/// singleton, as in MacFeedbackCenter.h.
template <class Service> Service *sharedWithMarkup()
{
    QJSEngine::setObjectOwnership(&Service::shared(), QJSEngine::CppOwnership);
    return &Service::shared();
}
