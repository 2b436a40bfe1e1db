// The factors of the Fourier transforms, computed at compile time. Angles are integers in units of 1 / 4096
// of a turn, and w = exp(-2 pi i / 4096) is the factor that turns by one unit.
#include "core/table256.h"
#include "transforms/exported.h"

#include <array>

namespace {

// The sines of the angles from 0 to a quarter turn. Those beyond an eighth are cosines of smaller angles, for
// which the power series converges fast.
constexpr auto quarterTurn = [] {
    std::array<double, 1025> sines{};
    for (int i = 0; i <= 512; ++i) {
        const double x = i * (3.14159265358979323846 / 2048);
        double sine = 0, cosine = 0, term = 1;
        for (int n = 0; n < 18; ++n) {
            (n % 2 ? sine : cosine) += n / 2 % 2 ? -term : term;
            term *= x / (n + 1);
        }
        sines[i] = sine;
        sines[1024 - i] = cosine;
    }
    return sines;
}();

constexpr double sine(int i)
{
    const int place = i % 1024, part = i / 1024 % 4;
    const double value = quarterTurn[part % 2 ? 1024 - place : place];
    return part < 2 ? value : -value;
}
constexpr double cosine(int i)
{
    return sine(i + 1024);
}

constexpr uint32_t word(int32_t low, int32_t high)
{
    return uint32_t(low & 0xffff) | uint32_t(high) << 16;
}

constexpr int32_t rounded(double positive)
{
    return static_cast<int32_t>(positive + 0.5);
}
constexpr int32_t fraction(double value) // in units of 1 / 32768; negative values are rounded towards zero
{
    const int32_t parts = value > 0 ? rounded(value * 32768) : static_cast<int32_t>(value * 32768);
    return parts < 32767 ? parts : 32767;
}

// ---- Wtwiddles has three factors for each group of a pass: w^(2 a), -i w^a and -i w^(3 a), where a is the
// group's number with its 10 bits reversed. The factor -i is there because the radix-4 butterfly (Quarters in
// fft.h) leaves two of its results multiplied by i.

constexpr int angleOf(int group)
{
    int reversed = 0;
    for (int bit = 0; bit < 10; ++bit)
        reversed |= (group >> bit & 1) << (9 - bit);
    return reversed;
}
constexpr uint32_t turn(int angle)
{
    return word(fraction(cosine(angle)), fraction(-sine(angle)));
}
constexpr uint32_t furtherTurn(int angle)
{
    return word(fraction(-sine(angle)), fraction(-cosine(angle)));
}

// ---- Wtwiddles2 has the factors of splitPair(), i w^a for angles a up to a quarter turn. Their absolute
// value is 32767 / 32768.

constexpr uint32_t splitting(int angle)
{
    return word(rounded(32767 * sine(angle)), rounded(32767 * cosine(angle)));
}

// ---- COSSINTABLE has the cosines and sines of half a turn, in 256 steps.

constexpr uint32_t halfTurn(int i)
{
    return word(fraction(cosine(8 * i)), fraction(sine(8 * i)));
}

} // namespace

#define TABLE_256(entry, n)                                                                                  \
    NMB_TABLE_64(entry, n), NMB_TABLE_64(entry, n + 64), NMB_TABLE_64(entry, n + 128),                       \
        NMB_TABLE_64(entry, n + 192)
#define TABLE_1024(entry)                                                                                    \
    TABLE_256(entry, 0), TABLE_256(entry, 256), TABLE_256(entry, 512), TABLE_256(entry, 768)
#define GROUP(n) turn(2 * angleOf(n)), furtherTurn(angleOf(n)), furtherTurn(3 * angleOf(n))

const uint32_t Wtwiddles[3072] = {TABLE_1024(GROUP)};
const uint32_t Wtwiddles2[1025] = {TABLE_1024(splitting), splitting(1024)};
const uint32_t COSSINTABLE[257] = {NMB_TABLE_256(halfTurn), halfTurn(256)};
