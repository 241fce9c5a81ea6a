#pragma once

#include "Platform/tasks/Task.h"

class EndpointCapture;

/// The document for the engine. A link or JSON gets a literal address for its host, and the person's exclusions and
/// DNS protection, or the narrow routes of the service channel; a text that is a document already stays as it is.
/// Throws VPNError.
Task<QString> engineDocument(QString config, EndpointCapture *capture);
