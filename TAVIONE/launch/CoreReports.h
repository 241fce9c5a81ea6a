#pragma once

/// Turns what the core library notices into client events: anomalies, signed documents that it is offered, and how the
/// service's hosts fare. Only the application does; tunnel and widget keep quiet.
void installCoreReports();
