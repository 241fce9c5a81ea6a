#pragma once

#include <QtQml/qqmlregistration.h>

/// The pages above the main screen of the DNS protection. The `path` of its PageStack is made of them.
namespace ProtectionRoute {
Q_NAMESPACE
QML_ELEMENT
enum Page { Settings, Countries, Sites, Exceptions, Safari };
Q_ENUM_NS(Page)
} // namespace ProtectionRoute
