# Shared by ./demo and ./test: says what happens, installs what is missing, builds a preset.

say() { printf '\n== %s\n' "$*"; }

stopped() {
    printf '\nStopped at: %s\n%s\n' "$1" "$2" >&2
    exit 1
}

# The packages of a fresh Debian machine that the build needs; does nothing when they are there.
need() {
    local missing=()
    for package in "$@"; do
        dpkg-query -W -f '${Status}' "$package" 2>/dev/null | grep -q 'ok installed' || missing+=("$package")
    done
    [ ${#missing[@]} -eq 0 ] && return
    say "Installing ${missing[*]}"
    local as_root=()
    [ "$(id -u)" -eq 0 ] || as_root=(sudo)
    { "${as_root[@]}" apt-get update -qq &&
        DEBIAN_FRONTEND=noninteractive "${as_root[@]}" apt-get install -qq -y --no-install-recommends \
            "${missing[@]}" >/dev/null; } ||
        stopped "installing packages" "Install them by hand, then run this again: apt-get install ${missing[*]}"
}

build_packages=(clang cmake lld ninja-build googletest opencl-headers libstb-dev zlib1g-dev libturbojpeg0-dev)

# Configures when needed and builds what changed. Takes a preset and more arguments to configure with.
build() {
    local preset=$1 log=build/$1.log
    say "Building $preset, for some minutes the first time: $log grows meanwhile"
    mkdir -p build
    { cmake --preset "$@" && cmake --build --preset "$preset"; } >"$log" 2>&1 || {
        grep -E -m 20 'error|Error' "$log" >&2 || tail -n 20 "$log" >&2
        stopped "building $preset" "The whole output is in $log."
    }
}
