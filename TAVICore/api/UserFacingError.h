#pragma once

/// What a person is told of an error. The service's own words never show: they are for its developers.
///
///     catch (...) { loadError_ = UserFacingError::message(); }
struct UserFacingError {
    /// In the language of the moment. An error without a text of its own is logged, and gets the general one.
    static QString message(const std::exception_ptr &error = std::current_exception());
};
