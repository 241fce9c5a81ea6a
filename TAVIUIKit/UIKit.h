#pragma once

#include <QQmlEngine>

/// Makes `import TAVIUIKit` work in an engine.
void installUIKit(QQmlEngine &engine);

/// Lets markup use a service by the name of its class.
template <class Service> void offerToMarkup(const char *module, const char *name)
{
    qmlRegisterSingletonType<Service>(module, 1, 0, name, [](QQmlEngine *, QJSEngine *) {
        QJSEngine::setObjectOwnership(&Service::shared(), QJSEngine::CppOwnership);
        return &Service::shared();
    });
}
