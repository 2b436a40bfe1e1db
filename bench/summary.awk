# Passes on what bench_variants prints, and adds a summary: how many times as much the portable variants and OpenCV's
# functions take as the vector variants (geometric means, in which each function counts once, also if it has two lines);
# and which take over a tenth more than OpenCV's.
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
    if (functions) printf "%d functions: %s takes %.1f times as much\n", functions, which, exp(sum / functions)
}
{
    print
    fflush()
    add(substr($0, 74, 8), "the portable variant")
    peer = substr($0, 96, 8) + 0
    add(substr($0, 96, 8), "OpenCV")
    if (peer && peer < 1 / 1.1 && !listed[$1]++) more = more " " $1
}
END {
    print ""
    summary("the portable variant")
    summary("OpenCV")
    if (more) print "Over a tenth more than OpenCV:" more
}
