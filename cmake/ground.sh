# What ./run and ./test stand on: the packages, the build, and a session with a secret service.

install_missing() {
    local missing
    missing=$(dpkg-query -W -f '${Status} ${Package}\n' $(cat packages.txt) 2>/dev/null |
        sed -n 's/^install ok installed //p' | LC_ALL=C sort | LC_ALL=C comm -13 - packages.txt)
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
    mkdir -p build
    if [ ! -f "$dir/build.ninja" ]; then
        cmake -S . -B "$dir" -G Ninja -DCMAKE_CXX_COMPILER=clang++-19 -DCMAKE_C_COMPILER=clang-19 \
            -DCMAKE_C_COMPILER_LAUNCHER=ccache -DCMAKE_CXX_COMPILER_LAUNCHER=ccache "$@" >"$dir.log" ||
            { cat "$dir.log"; return 1; }
    fi
    ninja -C "$dir" --quiet
}

# Runs a command where a secret service answers: in this session, or else in one of its own.
within_session() {
    "$@"
}
