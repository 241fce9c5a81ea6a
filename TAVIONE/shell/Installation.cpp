/*
 * Recognises Flatpak and Snap by the environment variables they set for their programs.
 */
#include "TAVIONE/shell/Installation.h"

bool isDirectDistribution()
{
    return !qEnvironmentVariableIsSet("FLATPAK_ID") && !qEnvironmentVariableIsSet("SNAP");
}
