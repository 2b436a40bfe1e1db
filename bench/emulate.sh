# For bench/arm and bench/arm64: runs a benchmark under the emulator, with emulatedProcessor.cpp as its clock.
#
#     emulate PROCESSES OPTIONS-OF-THE-CLOCK EMULATOR [ITS OPTIONS] PROGRAM [ITS ARGUMENTS]
#
# The processes share the functions, so these may end in another order.
emulate() {
    local processes=$1 options=$2
    shift 2
    clang++ -std=c++20 -O2 -shared -fPIC -fvisibility=hidden bench/emulatedProcessor.cpp -o build/emulatedProcessor.so
    counters=$(mktemp -d)
    trap 'rm -rf "$counters"' EXIT
    for ((i = 0; i < processes; ++i)); do
        NIMBRO_PROCESSOR=$counters/$i QEMU_PLUGIN="build/emulatedProcessor.so,counters=$counters/$i,$options" \
            "$@" "$i/$processes" &
    done 2>&1 | c++filt | awk -f bench/summary.awk
}
