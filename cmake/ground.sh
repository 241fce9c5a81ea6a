# What ./run and ./test stand on: the packages, the build, and a session with a secret service.

# Where own_session has its GNOME Keyring if the system has none.
unpacked_keyring=$(realpath "$(dirname "${BASH_SOURCE[0]}")/..")/build/keyring

# install_missing PACKAGE…
install_missing() {
    local wanted missing
    wanted=$(printf '%s\n' "$@" | LC_ALL=C sort)
    # dpkg-query fails when it doesn't know one of them.
    missing=$({ dpkg-query -W -f '${Status} ${Package}\n' $wanted 2>/dev/null || true; } |
        sed -n 's/^install ok installed //p' | LC_ALL=C sort | LC_ALL=C comm -13 - <(echo "$wanted"))
    [ -z "$missing" ] && return
    echo "Installing" $missing
    local as_root=
    [ "$(id -u)" = 0 ] || as_root=sudo
    # One of the person's other sources of packages may be broken.
    $as_root apt-get update -qq || true
    $as_root env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends $missing
}

# build NAME OPTIONS…: into build/NAME.
build() {
    install_missing $(cat packages.txt packages-desktop.txt)
    local dir=build/$1 system
    shift
    # The precompiled header is part of what ccache compares, not a reason to give up.
    export CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime
    # Or it would run the preprocessor over that header for every file, which costs more than most files do.
    export CCACHE_DEPEND=1 CCACHE_INODECACHE=1
    mkdir -p build
    # An update brings headers that are older than the build, so that ninja takes them for known. ccache has what is
    # still the same. Packages that come along change nothing, nor do those without a version, which aren't installed.
    # Without the list (then grep's complaint is what differs) a build begins anew, too.
    # The folder counts too: a build that was moved or copied along still belongs to the old one.
    system=$(pwd -P; dpkg-query -W $(cat packages.txt) '*-dev')
    if [ -n "$(grep -v '\s$' "$dir.system" 2>&1 | grep -vxFf <(echo "$system"))" ]; then
        # What `sudo cmake --install` has left there is root's, and harmless.
        rm -rf "$dir" 2>/dev/null || true
    fi
    echo "$system" >"$dir.system"
    if [ "$*" != "$(cat "$dir/options" 2>/dev/null)" ]; then
        echo "Building into $dir, which takes some minutes the first time"
        rm -f "$dir/options" # a brand that fails must not stay
        cmake -S . -B "$dir" -G Ninja -DCMAKE_CXX_COMPILER=clang++-19 -DCMAKE_C_COMPILER=clang-19 \
            -DCMAKE_C_COMPILER_LAUNCHER=ccache -DCMAKE_CXX_COMPILER_LAUNCHER=ccache "$@" >"$dir.log" ||
            { cat "$dir.log"; return 1; }
        echo "$*" >"$dir/options"
    fi
    ninja -C "$dir" --quiet
}

# The optimised programs, as they are run and installed: the brand's that BRAND names.
build_plain() {
    build plain -DCMAKE_BUILD_TYPE=RelWithDebInfo -DBRAND="${BRAND:-tavi}"
}

# Whether the session has a keyring, or a program that can be one. GNOME's, once installed, would take its place, and
# what the person keeps there would be gone for all programs.
has_keyring() {
    local config=${XDG_CONFIG_HOME:-$HOME/.config}
    # KDE's wallet may be switched off, and KeePassXC must have been switched on.
    if [ -n "$(type -P kwalletd5 kwalletd6)" ] && ! grep -Pzqs '\[Wallet\][^[]*\nEnabled=false' "$config/kwalletrc"; then
        return
    elif [ -n "$(type -P keepassxc)" ] &&
        grep -Pzqs '\[FdoSecrets\][^[]*\nEnabled=true' "$config/keepassxc/keepassxc.ini"; then
        return
    fi
    [[ $(for names in ListNames ListActivatableNames; do
        dbus-send --session --print-reply --dest=org.freedesktop.DBus / "org.freedesktop.DBus.$names"
    done) == *\"org.freedesktop.secrets\"* ]]
}

# Runs a command in the person's desktop session, or in one of its own where there is none.
within_session() {
    if [ -n "${DBUS_SESSION_BUS_ADDRESS:-}" ] || [ -S "${XDG_RUNTIME_DIR:-}/bus" ]; then
        has_keyring || install_missing gnome-keyring
        "$@"
    else
        prepare_own_session
        own_session "$@"
    fi
}

# Unpacks GNOME Keyring where it isn't installed: installed, it would answer in the person's session too.
prepare_own_session() (
    PATH=$PATH:$unpacked_keyring
    if gnome-keyring-daemon --version &>/dev/null; then exit; fi
    rm -rf "$unpacked_keyring"
    mkdir -p "$unpacked_keyring/apt/lists/partial"
    cd "$unpacked_keyring/apt"
    # The system's lists of packages may be old, and only root can renew them.
    export APT_CONFIG=$PWD/config
    printf '%s;\n' "Dir::State::Lists \"$PWD/lists\"" "Dir::Cache \"$PWD\"" 'Debug::NoLocking true' \
        'APT::Sandbox::User root' >config
    apt-get update -qq || true
    apt-get download -qq gnome-keyring $(apt-cache depends gnome-keyring | grep -o 'libgc[kr]-.*') ||
        { echo "Run this once with a network. A container without one needs the package gnome-keyring."; exit 1; }
    for package in *.deb; do dpkg -x "$package" ..; done
    cd ..
    rm -r apt
    printf '#!/bin/sh\nLD_LIBRARY_PATH=%q exec %q "$@"\n' "$PWD"/usr/lib/*-linux-* "$PWD/usr/bin/gnome-keyring-daemon" \
        >gnome-keyring-daemon
    chmod +x gnome-keyring-daemon
)

# Runs a command with a session bus and an unlocked, empty secret service, which both end with it.
own_session() (
    export PATH=$PATH:$unpacked_keyring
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
