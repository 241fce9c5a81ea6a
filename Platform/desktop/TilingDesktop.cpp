#include "Platform/desktop/TilingDesktop.h"

#include <sys/socket.h>
#include <sys/un.h>

/// Also before there is an application object, which Qt's own sockets need.
static bool answersAt(const char *variable)
{
    const QByteArray path = qgetenv(variable);
    sockaddr_un address{.sun_family = AF_UNIX};
    if (path.isEmpty() || size_t(path.size()) >= sizeof address.sun_path)
        return false;
    std::ranges::copy(path, address.sun_path);
    // A busy desktop must not hold us up.
    const int line = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0);
    const bool isThere =
        connect(line, reinterpret_cast<const sockaddr *>(&address), sizeof address) == 0 || errno == EAGAIN;
    close(line);
    return isThere;
}

bool TilingDesktop::isSway()
{
    return answersAt("SWAYSOCK");
}

bool TilingDesktop::isSwayOrI3()
{
    return isSway() || answersAt("I3SOCK");
}
