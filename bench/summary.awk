# Passes on what bench_variants prints and adds its sum: geometric means of how many times faster the vector variants
# are than the portable ones, and than the functions of another library; and which are slower than these by more than
# a tenth.
function ratio(column, name, which) {
    if (substr($0, column, 8) !~ /^ *[0-9]+\.[0-9]+$/) return 0
    sum[which] += log(substr($0, column, 8)); rows[which]++
    functions[which] += !seen[which, name]++
    return substr($0, column, 8) + 0
}
function mean(which) { return sprintf("%.1f times as fast as", exp(sum[which] / rows[which])) }
{ print; fflush() }
/^[a-z]/ && !/^us per call/ {
    ratio(74, $1, "portable")
    peer = ratio(96, $1, "peer")
    if (peer && peer < 1 / 1.1 && !slower[$1]++) list = list " " $1
}
END {
    if (rows["portable"]) printf "\n%d functions: %s their portable variant\n", functions["portable"], mean("portable")
    if (rows["peer"]) printf "%d functions: %s OpenCV's\n", functions["peer"], mean("peer")
    if (list) print "Slower by more than a tenth:" list
}
