# What ./run and ./test stand on: the packages, the build, and a session with a secret service.

install_missing() {
    local wanted missing
    wanted=$(cat packages.txt packages-desktop.txt | LC_ALL=C sort)
    # dpkg-query fails when it doesn't know one of them.
    missing=$({ dpkg-query -W -f '${Status} ${Package}\n' $wanted 2>/dev/null || true; } |
        sed -n 's/^install ok installed //p' | LC_ALL=C sort | LC_ALL=C comm -13 - <(echo "$wanted"))
    [ -z "$missing" ] && return
    echo "Installing" $missing
    local as_root=
    [ "$(id -u)" = 0 ] || as_root=sudo
    $as_root apt-get update -qq
    $as_root env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends $missing
}

# build NAME OPTIONS…: into build/NAME.
build() {
    install_missing
    local dir=build/$1
    shift
    # The precompiled header is part of what ccache compares, not a reason to give up.
    export CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime
    # Or it would run the preprocessor over that header for every file, which costs more than most files do.
    export CCACHE_DEPEND=1 CCACHE_INODECACHE=1
    mkdir -p build
    if [ ! -f "$dir/build.ninja" ]; then
        cmake -S . -B "$dir" -G Ninja -DCMAKE_CXX_COMPILER=clang++-19 -DCMAKE_C_COMPILER=clang-19 \
            -DCMAKE_C_COMPILER_LAUNCHER=ccache -DCMAKE_CXX_COMPILER_LAUNCHER=ccache "$@" >"$dir.log" ||
            { cat "$dir.log"; return 1; }
    fi
    ninja -C "$dir" --quiet
}

# The optimised programs, as they are run and installed: the brand's that BRAND names.
build_plain() {
    local brand=${BRAND:-tavi} cache=build/plain/CMakeCache.txt
    if [ -f "$cache" ] && ! grep -qx "BRAND:STRING=$brand" "$cache"; then
        cmake -DBRAND="$brand" build/plain >build/plain.log || { cat build/plain.log; return 1; }
    fi
    build plain -DCMAKE_BUILD_TYPE=RelWithDebInfo -DBRAND="$brand"
}

# Runs a command in the person's desktop session, or in one of its own where there is none.
within_session() {
    if [ -n "${DBUS_SESSION_BUS_ADDRESS:-}" ] || [ -S "${XDG_RUNTIME_DIR:-}/bus" ]; then
        "$@"
    else
        own_session "$@"
    fi
}

# Runs a command with a session bus and an unlocked, empty secret service, which both end with it.
own_session() (
    folder=$(mktemp -d)
    trap 'rm -rf "$folder"' EXIT
    # The keyring's folders are set for it alone, so that it finds neither the person's secrets nor their
    # running service. The bus complains about limits in a container: only the command's errors are shown.
    dbus-run-session -- bash -c '
        exec 2>&3 3>&-
        XDG_DATA_HOME=$0 XDG_RUNTIME_DIR=$0 gnome-keyring-daemon --foreground --unlock --components=secrets \
            <<<"" >/dev/null 2>&1 &
        trap "kill $!; wait" EXIT
        while kill -0 $! && ! dbus-send --session --print-reply=literal --dest=org.freedesktop.DBus / \
            org.freedesktop.DBus.NameHasOwner string:org.freedesktop.secrets | grep -q true; do sleep 0.01; done
        "$@"' "$folder" "$@" 3>&2 2>/dev/null
)
