#pragma once

/// Owns what an OpenSSL function has made, and frees it with the matching one:
///
///     const OpenSSLOwned<X509, X509_free> certificate(X509_new());
template <auto free> struct OpenSSLFree {
    template <class T> void operator()(T *object) const { free(object); }
};
template <class T, auto free> using OpenSSLOwned = std::unique_ptr<T, OpenSSLFree<free>>;
