#include "resampling/functions.h"
#include "resampling/reduce.h"

using namespace nmb::resampling;

namespace {

// Calculates the mean of n bytes from their sum, rounded down.
class Mean {
public:
    explicit Mean(uint64_t n) : n_(n), reciprocal_(n < exact ? ((uint64_t(1) << 32) + n - 1) / n : 0) {}

    uint8_t operator()(uint64_t sum) const
    {
        return static_cast<uint8_t>(reciprocal_ ? sum * reciprocal_ >> 32 : sum / n_);
    }

private:
    // For n below this limit a multiplication gives the exact mean: reciprocal_ is too large by less than 1,
    // so sum * reciprocal_ / 2^32 is too large by less than 255 * n / 2^32. That is less than 1 / n, which
    // can't change the whole part.
    static constexpr uint64_t exact = 4096;

    uint64_t n_, reciprocal_;
};

} // namespace

int32_t nmbScaleDownBy2u8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                           uint8_t* dst, uint32_t dstStride)
{
    reduceSquares<2>({src, srcStride}, srcWidth, srcHeight, {dst, dstStride});
    return 0;
}

int32_t nmbScaleDownBy4u8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                           uint8_t* dst, uint32_t dstStride)
{
    reduceSquares<4>({src, srcStride}, srcWidth, srcHeight, {dst, dstStride});
    return 0;
}

int32_t nmbScaleDown3To2u8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                            uint8_t* dst, uint32_t dstStride)
{
    return eachThreeRows(src, srcWidth, srcHeight, srcStride, dst, dstStride, [=](const ThreeToTwo& rows) {
        for (size_t block = 0; block < srcWidth / 3; ++block)
            rows.single(block);
    });
}

void nmbScaleDownu8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                     uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride)
{
    const Plane from{src, srcStride};
    const Plane to{dst, dstStride};
    const size_t across = srcWidth / dstWidth, down = srcHeight / dstHeight;
    const Mean mean(uint64_t(across) * down);
    for (size_t y = 0; y < dstHeight; ++y)
        for (size_t x = 0; x < dstWidth; ++x) {
            uint64_t sum = 0;
            for (size_t i = 0; i < down; ++i) {
                const uint8_t* row = from.row(y * down + i) + x * across;
                for (size_t j = 0; j < across; ++j)
                    sum += row[j];
            }
            to.row(y)[x] = mean(sum);
        }
}
