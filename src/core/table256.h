// Constant tables for every byte value: NMB_TABLE_256(entry) lists entry(0) to entry(255).
#pragma once

#define NMB_TABLE_4(entry, n) entry(n), entry(n + 1), entry(n + 2), entry(n + 3)
#define NMB_TABLE_16(entry, n)                                                                               \
    NMB_TABLE_4(entry, n), NMB_TABLE_4(entry, n + 4), NMB_TABLE_4(entry, n + 8), NMB_TABLE_4(entry, n + 12)
#define NMB_TABLE_64(entry, n)                                                                               \
    NMB_TABLE_16(entry, n), NMB_TABLE_16(entry, n + 16), NMB_TABLE_16(entry, n + 32),                        \
        NMB_TABLE_16(entry, n + 48)
// Each level passes its offset on as an unparenthesised sum: the last entry is entry(192 + 48 + 12
// + 3), which is 255. If "entry" is a macro, it must put its parameter in parentheses. No comma
// follows the last entry.
#define NMB_TABLE_256(entry)                                                                                 \
    NMB_TABLE_64(entry, 0), NMB_TABLE_64(entry, 64), NMB_TABLE_64(entry, 128), NMB_TABLE_64(entry, 192)
