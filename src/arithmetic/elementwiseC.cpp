#include "arithmetic/elementwise.h"

#include <algorithm>
#include <limits>

using namespace nmb::arithmetic;

namespace {

template <class T, class V>
V clampTo(V value)
{
    constexpr V lowest = std::is_signed_v<V> ? V(std::numeric_limits<T>::min()) : V(0);
    return std::clamp(value, lowest, V(std::numeric_limits<T>::max()));
}

// Returns the argument makeRow of applyUnder(). Its row functions apply "operation" to each element, and
// saturate the result to T's range or store its low bits.
template <class T, class Operation>
auto fitted(Operation operation)
{
    return [=](auto saturate) {
        return singly([=](auto... from) {
            const auto value = operation(from...);
            return saturate ? clampTo<T>(value) : value;
        });
    };
}

template <class T, class Operation>
auto saturated(Operation operation)
{
    return fitted<T>(operation)(std::true_type());
}

const std::plus<int> sum;
const std::minus<int> difference;

template <class V>
auto product(int32_t shift)
{
    return [=](V a, V b) { return scaled(a * b, shift); };
}

} // namespace

nmbResult nmbAddu8C(NMB_SOURCES(uint8_t, uint8_t), nmbOverflowPolicy policy, NMB_RESULT(uint8_t))
{
    return applyUnder(policy, fitted<uint8_t>(sum), NMB_TWO_IMAGES);
}

nmbResult nmbAdds16_v2C(NMB_SOURCES(int16_t, int16_t), nmbOverflowPolicy policy, NMB_RESULT(int16_t))
{
    return applyUnder(policy, fitted<int16_t>(sum), NMB_TWO_IMAGES);
}

nmbResult nmbAddu16u8u16C(NMB_SOURCES(uint16_t, uint8_t), nmbOverflowPolicy policy, NMB_RESULT(uint16_t))
{
    return applyUnder(policy, fitted<uint16_t>(sum), NMB_TWO_IMAGES);
}

nmbResult nmbSubtractu8C(NMB_SOURCES(uint8_t, uint8_t), nmbOverflowPolicy policy, NMB_RESULT(uint8_t))
{
    return applyUnder(policy, fitted<uint8_t>(difference), NMB_TWO_IMAGES);
}

nmbResult nmbSubtracts16C(NMB_SOURCES(int16_t, int16_t), nmbOverflowPolicy policy, NMB_RESULT(int16_t))
{
    return applyUnder(policy, fitted<int16_t>(difference), NMB_TWO_IMAGES);
}

nmbResult nmbSubtractu8s16C(NMB_SOURCES(uint8_t, uint8_t), NMB_RESULT(int16_t))
{
    return apply(singly(difference), NMB_TWO_IMAGES);
}

void nmbAddu8u16C(NMB_SOURCES(uint8_t, uint8_t), NMB_RESULT(uint16_t))
{
    apply(singly(sum), NMB_TWO_IMAGES);
}

void nmbAdds16C(NMB_SOURCES(int16_t, int16_t), NMB_RESULT(int16_t))
{
    apply(saturated<int16_t>(sum), NMB_TWO_IMAGES);
}

void nmbAddf32C(NMB_SOURCES(float, float), NMB_RESULT(float))
{
    apply(singly(std::plus<>()), NMB_TWO_IMAGES);
}

nmbResult nmbAddScalars16C(NMB_SOURCE(int16_t), int16_t scalar, NMB_RESULT(int16_t))
{
    return apply(saturated<int16_t>([=](int a) { return a + scalar; }), NMB_ONE_IMAGE);
}

nmbResult nmbAddScalarf32C(NMB_SOURCE(float), float scalar, NMB_RESULT(float))
{
    return apply(singly([=](float a) { return a + scalar; }), NMB_ONE_IMAGE);
}

nmbResult nmbElementMultiplyu8C(NMB_SOURCES(uint8_t, uint8_t), int32_t shift, nmbOverflowPolicy policy,
                                NMB_RESULT(uint8_t))
{
    return applyUnder(policy, fitted<uint8_t>(product<uint32_t>(shift)), NMB_TWO_IMAGES);
}

nmbResult nmbElementMultiplyu8s16C(NMB_SOURCES(uint8_t, uint8_t), int32_t shift, nmbOverflowPolicy policy,
                                   NMB_RESULT(int16_t))
{
    // 255 * 255 / 2 fits int16_t: with a positive shift nothing can overflow. The policy is then ignored,
    // even if it is invalid.
    return applyUnder(shift > 0 ? 0 : policy, fitted<int16_t>(product<uint32_t>(shift)), NMB_TWO_IMAGES);
}

nmbResult nmbElementMultiplys16C(NMB_SOURCES(int16_t, int16_t), int32_t shift, nmbOverflowPolicy policy,
                                 NMB_RESULT(int16_t))
{
    return applyUnder(policy, fitted<int16_t>(product<int>(shift)), NMB_TWO_IMAGES);
}

nmbResult nmbMultiplyScalars16C(NMB_SOURCE(int16_t), int16_t scalar, int32_t shift, NMB_RESULT(int16_t))
{
    return apply(saturated<int16_t>([=](int a) { return scaled(a * scalar, shift); }), NMB_ONE_IMAGE);
}

void nmbElementMultiplyu8u16C(NMB_SOURCES(uint8_t, uint8_t), NMB_RESULT(uint16_t))
{
    apply(singly(std::multiplies<int>()), NMB_TWO_IMAGES);
}

void nmbElementMultiplyf32C(NMB_SOURCES(float, float), NMB_RESULT(float))
{
    apply(singly(std::multiplies<>()), NMB_TWO_IMAGES);
}

nmbResult nmbMultiplyScalarf32C(NMB_SOURCE(float), float scalar, NMB_RESULT(float))
{
    return apply(singly([=](float a) { return a * scalar; }), NMB_ONE_IMAGE);
}

nmbResult nmbAddWeightedu8C(NMB_SOURCES(uint8_t, uint8_t), float alpha, float beta, NMB_RESULT(uint8_t))
{
    const int first = fixedWeight(alpha), second = fixedWeight(beta);
    const auto weighted = [=](int a, int b) { return (a * first + b * second + 128) >> 8; };
    return apply(saturated<uint8_t>(weighted), NMB_TWO_IMAGES);
}

nmbResult nmbAddSquaredu8u16C(NMB_SOURCES(uint8_t, uint16_t), int32_t shift, NMB_RESULT(uint16_t))
{
    const auto squared = [=](uint32_t a, uint32_t b) { return b + clampTo<uint16_t>(scaled(a * a, shift)); };
    return apply(saturated<uint16_t>(squared), NMB_TWO_IMAGES);
}

void nmbImageDiffu8C(NMB_DIFFERENCE(uint8_t, uint8_t))
{
    apply(saturated<uint8_t>(difference), NMB_TWO_ALIKE);
}

void nmbImageDiffs16C(NMB_DIFFERENCE(int16_t, int16_t))
{
    apply(saturated<int16_t>(difference), NMB_TWO_ALIKE);
}

void nmbImageDifff32C(NMB_DIFFERENCE(float, float))
{
    apply(singly(std::minus<>()), NMB_TWO_ALIKE);
}

void nmbImageDiffu8f32C(NMB_DIFFERENCE(uint8_t, float))
{
    apply(singly(difference), NMB_TWO_ALIKE);
}

void nmbImageDiffu8s8C(NMB_DIFFERENCE(uint8_t, int8_t))
{
    apply(singly([](int a, int b) { return (a >> 1) - (b >> 1); }), NMB_TWO_ALIKE);
}
