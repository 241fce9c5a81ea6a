#pragma once

/// The pages above the main screen of the DNS protection. The `path` of its PageStack is made of them.
class ProtectionRoute {
    Q_GADGET
public:
    enum Page { Settings, Countries, Sites, Exceptions, Safari };
    Q_ENUM(Page)
};
