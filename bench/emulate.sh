# For bench/arm and bench/arm64: runs benchmarks under the emulator, with emulatedProcessor.cpp as their clock.

# Builds the clock for an emulator such as qemu-arm.
build_clock() {
    [[ $("$1" -help) == *-plugin* ]] || stopped "starting $1" "It takes no plugins here. That of Debian 12 does."
    mkdir -p build
    clang++ -std=c++20 -O2 -shared -fPIC -fvisibility=hidden bench/emulatedProcessor.cpp -o build/emulatedProcessor.so
}

#     emulate PROCESSES OPTIONS-OF-THE-CLOCK EMULATOR [ITS OPTIONS] PROGRAM [ITS ARGUMENTS]
#
# The processes share the functions, so these may end in another order.
emulate() {
    local processes=$1 options=$2 emulator=$3
    shift 3
    counters=$(mktemp -d)
    trap 'rm -rf "$counters"' EXIT
    for ((i = 0; i < processes; ++i)); do
        NIMBRO_PROCESSOR=$counters/$i "$emulator" \
            -plugin "build/emulatedProcessor.so,counters=$counters/$i,$options" "$@" "$i/$processes" &
    done 2>&1 | c++filt | awk -f bench/summary.awk
}
