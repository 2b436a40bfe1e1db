# Passes on what bench_variants prints, and adds a summary: how many times faster the vector variants are than the
# portable ones, and than OpenCV's functions (geometric means, in which each function counts once, also if it has two
# lines); and which are slower than these by more than a tenth.
function add(ratio, which) {
    if (ratio !~ /^ *[0-9]+\.[0-9]+$/) return # the line has no such ratio
    logarithms[which, $1] += log(ratio)
    lines[which, $1]++
}
function summary(which,    key, part, sum, functions) {
    for (key in lines) {
        split(key, part, SUBSEP)
        if (part[1] != which) continue
        sum += logarithms[key] / lines[key]
        functions++
    }
    if (functions) printf "%d functions: %.1f times as fast as %s\n", functions, exp(sum / functions), which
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
