# Passes on what bench_variants prints, and adds a summary: how many times faster the vector variants are than the
# portable ones, and than OpenCV's functions (geometric means); and which are slower than these by more than a tenth.
function add(ratio, which) {
    if (ratio !~ /^ *[0-9]+\.[0-9]+$/) return # the line has no such ratio
    logarithms[which] += log(ratio)
    rows[which]++
    if (!counted[which, $1]++) functions[which]++
}
function summary(which) {
    if (rows[which])
        printf "%d functions: %.1f times as fast as %s\n", functions[which], exp(logarithms[which] / rows[which]), which
}
{
    print
    fflush()
    add(substr($0, 74, 8), "their portable variant")
    peer = substr($0, 96, 8) + 0
    add(substr($0, 96, 8), "OpenCV's")
    if (peer && peer < 1 / 1.1 && !listed[$1]++) slower = slower " " $1
}
END {
    print ""
    summary("their portable variant")
    summary("OpenCV's")
    if (slower) print "Slower by more than a tenth:" slower
}
