// The stand-in engine as the library that an extension loads.

#include "DevService/engine/StandInEngine.h"
#include "Platform/world/World.h"

/// The library has a copy of Platform, and so a world, of its own.
class StandInPlugin : public QObject, private World, public StandInEngine {
    Q_OBJECT
    Q_PLUGIN_METADATA(IID "vpn.EnginePlugin/2")
    Q_INTERFACES(EnginePlugin)
};

#include "main.moc"
