import TAVIONE

/// The picker of locations as a tab of the settings.
VPNLocationView {
    implicitWidth: 520
    implicitHeight: 460
}
