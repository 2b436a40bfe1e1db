#include "colour/functions.h"

#include <cstring>

using namespace nmb;

const uint16_t POW2DOT4TABLE2[256] = {
    13,    16,    18,    21,    24,    28,    32,    36,    40,    44,    49,    54,    60,    65,    71,
    78,    84,    91,    99,    106,   114,   122,   131,   140,   149,   159,   169,   179,   190,   201,
    212,   224,   236,   249,   262,   275,   289,   303,   317,   332,   347,   363,   379,   395,   412,
    429,   447,   465,   484,   503,   522,   542,   562,   583,   604,   625,   647,   670,   693,   716,
    740,   764,   789,   814,   839,   866,   892,   919,   947,   975,   1003,  1032,  1061,  1091,  1121,
    1152,  1184,  1215,  1248,  1281,  1314,  1348,  1382,  1417,  1452,  1488,  1524,  1561,  1598,  1636,
    1675,  1714,  1753,  1793,  1833,  1874,  1916,  1958,  2001,  2044,  2087,  2132,  2176,  2222,  2268,
    2314,  2361,  2408,  2456,  2505,  2554,  2604,  2654,  2705,  2756,  2808,  2861,  2914,  2968,  3022,
    3077,  3132,  3188,  3245,  3302,  3360,  3418,  3477,  3536,  3596,  3657,  3718,  3780,  3842,  3905,
    3969,  4033,  4098,  4164,  4230,  4296,  4363,  4431,  4500,  4569,  4639,  4709,  4780,  4851,  4924,
    4996,  5070,  5144,  5219,  5294,  5370,  5446,  5524,  5601,  5680,  5759,  5839,  5919,  6000,  6082,
    6164,  6247,  6331,  6415,  6500,  6586,  6672,  6759,  6846,  6934,  7023,  7113,  7203,  7294,  7385,
    7477,  7570,  7664,  7758,  7853,  7948,  8044,  8141,  8239,  8337,  8436,  8535,  8636,  8737,  8838,
    8941,  9044,  9147,  9252,  9357,  9463,  9569,  9676,  9784,  9893,  10002, 10112, 10222, 10334, 10446,
    10559, 10672, 10786, 10901, 11017, 11133, 11250, 11368, 11486, 11606, 11725, 11846, 11967, 12089, 12212,
    12336, 12460, 12585, 12711, 12837, 12964, 13092, 13221, 13350, 13480, 13611, 13742, 13875, 14008, 14141,
    14276, 14411, 14547, 14684, 14821, 14960, 15099, 15238, 15379, 15520, 15662, 15805, 15948, 16093, 16238,
    16384};

const uint16_t POW1O3TABLE[258] = {
    0,     2580,  3251,  3721,  4096,  4412,  4689,  4936,  5161,  5367,  5559,  5739,  5907,  6067,  6219,
    6364,  6502,  6635,  6762,  6885,  7004,  7119,  7230,  7338,  7443,  7545,  7644,  7741,  7835,  7928,
    8018,  8106,  8192,  8276,  8359,  8440,  8520,  8598,  8675,  8750,  8825,  8897,  8969,  9040,  9109,
    9178,  9245,  9312,  9377,  9442,  9506,  9569,  9631,  9692,  9753,  9813,  9872,  9930,  9988,  10045,
    10102, 10157, 10213, 10267, 10321, 10375, 10428, 10480, 10532, 10583, 10634, 10685, 10735, 10784, 10833,
    10882, 10930, 10978, 11025, 11072, 11118, 11164, 11210, 11256, 11301, 11345, 11390, 11434, 11477, 11520,
    11563, 11606, 11648, 11691, 11732, 11774, 11815, 11856, 11896, 11937, 11977, 12017, 12056, 12095, 12134,
    12173, 12212, 12250, 12288, 12326, 12363, 12401, 12438, 12475, 12511, 12548, 12584, 12620, 12656, 12692,
    12727, 12762, 12798, 12832, 12867, 12902, 12936, 12970, 13004, 13038, 13071, 13105, 13138, 13171, 13204,
    13237, 13269, 13302, 13334, 13366, 13398, 13430, 13462, 13493, 13525, 13556, 13587, 13618, 13649, 13679,
    13710, 13740, 13771, 13801, 13831, 13861, 13890, 13920, 13950, 13979, 14008, 14037, 14066, 14095, 14124,
    14153, 14181, 14209, 14238, 14266, 14294, 14322, 14350, 14378, 14405, 14433, 14460, 14488, 14515, 14542,
    14569, 14596, 14623, 14650, 14676, 14703, 14729, 14755, 14782, 14808, 14834, 14860, 14886, 14912, 14937,
    14963, 14989, 15014, 15039, 15065, 15090, 15115, 15140, 15165, 15190, 15215, 15239, 15264, 15288, 15313,
    15337, 15362, 15386, 15410, 15434, 15458, 15482, 15506, 15530, 15553, 15577, 15600, 15624, 15647, 15671,
    15694, 15717, 15740, 15763, 15786, 15809, 15832, 15855, 15878, 15901, 15923, 15946, 15968, 15991, 16013,
    16035, 16058, 16080, 16102, 16124, 16146, 16168, 16190, 16212, 16233, 16255, 16277, 16298, 16320, 16341,
    16363, 16384, 16384};

namespace {

// 14 fraction bits. Dark values lie on the straight part of the sRGB curve.
int linearLight(uint8_t value, const uint16_t* curve)
{
    return value > 10 ? curve[value] : (20369 * value + 2048) >> 12;
}

// The function behind L, a and b, from 15 fraction bits to 14: a cube root with a straight part near black.
// The two meet at 290, but the switch lies at 145: there the result falls by a hundredth.
int cubeRoot(int t, const uint16_t* table)
{
    if (t <= 145)
        return 2260 + ((31896 * t + 4096) >> 13);
    const int i = t >> 7, rest = t & 127;
    return (table[i] * (128 - rest) + table[i + 1] * rest + 64) >> 7;
}

int rounded14(int value)
{
    return (value + 8192) >> 14;
}

} // namespace

void rgb2labC(const uint8_t* src, uint8_t* dst, uint32_t n, const uint16_t* curve, uint16_t*, uint16_t*,
              uint16_t*, const uint16_t* cubeRoots)
{
    for (const uint8_t* end = src + size_t(n) * 4; src != end; src += 4, dst += 4) {
        const int b = linearLight(src[0], curve), g = linearLight(src[1], curve),
                  r = linearLight(src[2], curve);
        const int x = (13515 * r + 11717 * g + 5913 * b + 16384) >> 15;
        const int y = (6969 * r + 23434 * g + 2365 * b + 16384) >> 15;
        const int z = (634 * r + 3906 * g + 31140 * b + 16384) >> 15;
        // Relative to white.
        const int fx = cubeRoot((17238 * x + 4096) >> 13, cubeRoots), fy = cubeRoot(2 * y, cubeRoots),
                  fz = cubeRoot((15047 * z + 4096) >> 13, cubeRoots);
        dst[0] = static_cast<uint8_t>(rounded14(116 * fy) - 16);
        dst[1] = static_cast<uint8_t>(rounded14(500 * (fx - fy)));
        dst[2] = static_cast<uint8_t>(rounded14(200 * (fy - fz)));
        dst[3] = 0;
    }
}

// Vector kernels take whole blocks of 8 pixels: those behind the last block go through one of their own.
void nmbColorRGBA8888ToLABu8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                              uint8_t* dst, uint32_t dstStride)
{
    defaultStride(srcStride, srcWidth * 4);
    defaultStride(dstStride, srcWidth * 4);
    const uint32_t whole = srcWidth & ~7u, rest = srcWidth & 7;
    uint8_t restIn[32] = {}, restOut[32];
    alignas(16) uint16_t lookup[32], index[24], knots[48];
    for (size_t y = 0; y < srcHeight; ++y) {
        const uint8_t* from = src + y * srcStride;
        uint8_t* to = dst + y * dstStride;
        const auto convert = current(rgb2lab_);
        if (whole)
            convert(from, to, whole, POW2DOT4TABLE2, lookup, index, knots, POW1O3TABLE);
        if (rest) {
            memcpy(restIn, from + size_t(whole) * 4, rest * 4);
            convert(restIn, restOut, 8, POW2DOT4TABLE2, lookup, index, knots, POW1O3TABLE);
            memcpy(to + size_t(whole) * 4, restOut, rest * 4);
        }
    }
}
