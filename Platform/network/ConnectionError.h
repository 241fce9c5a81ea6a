#pragma once

/// Why a connection failed: an errno value for System, a code of the resolver or of OpenSSL otherwise.
struct ConnectionError : std::exception {
    enum class Kind { System, DNS, TLS, Other };

    ConnectionError(Kind kind, int code, QByteArray text) : kind(kind), code(code), text(std::move(text)) {}
    const char *what() const noexcept override { return text.constData(); }
    bool isSystem(int errorNumber) const { return kind == Kind::System && code == errorNumber; }

    Kind kind;
    int code;
    QByteArray text;
};
