/*
 * Creates the log's categories, constants that the rest of the program writes its messages
 * through.
 */
#include "TAVICore/log/AppLogger.h"

const Logger AppLogger::app("App");
const Logger AppLogger::api("API");
const Logger AppLogger::auth("Auth");
const Logger AppLogger::vpn("VPN");
const Logger AppLogger::ssl("SSL");
const Logger AppLogger::subscription("Subscription");
const Logger AppLogger::hosted("Hosted");
