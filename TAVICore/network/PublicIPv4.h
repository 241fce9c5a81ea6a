#pragma once

/// Whether a text is an IPv4 address under which the internet could see this device. Unlike isPublicAddress(), it
/// admits the providers' shared range and those for documentation.
bool isPublicIPv4(const QString &text);
