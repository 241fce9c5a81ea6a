/*
 * Names a status for events and logs by looking its state up in arrays that must keep the order of
 * State.
 */
#include "TAVIONE/connection/VPNStatus.h"

QString VPNStatus::label() const
{
    constexpr std::array labels{"disconnected", "connecting", "connected", "disconnecting", "error"};
    return labels.at(state);
}

QString VPNStatus::displayText() const
{
    constexpr std::array texts{"Disconnected", "Connecting...", "Connected", "Disconnecting...", "Error: "};
    return texts.at(state) + message;
}
