#pragma once

/// An error that has a short name of its own for reports, "config_unparsed". Derive the error from this as well
/// as from std::exception.
class HasReason {
public:
    virtual ~HasReason() = default;
    virtual QString reason() const = 0;
};

/// The short name of any error.
QString reasonOf(const std::exception_ptr &error);
