/*
 * Judges whether a box shows the object by comparing its 16 x 16 patch with stored patches of the
 * object and of other things. Boxes and detections are first cut out of a scale's image, then
 * classified by how much closer they are to one group than to the other. Only myrPatchModelAdd
 * changes a model.
 */
#include "engine/tracker/verifier.h"

#include "engine/tracker/numbers.h"
#include "nimbro.h"

#include <algorithm>
#include <cmath>

namespace {

// The dot product of two patches, in squared grey levels.
float product(const myrPatch& a, const myrPatch& b)
{
    // The values are 128 times the grey levels' distance from the mean, so the sum is divided by
    // 128 twice.
    return float(myrDot16x16To64(a.values, b.values, myrPatch::size) >> 7) / 128;
}

// The highest normalised correlation of the patch with any entry, or -1 when there are none. `energy` is the
// patch's product with itself.
float closest(const myrPatchModel::Entry* entries, uint32_t count, const myrPatch& patch, float energy)
{
    float best = -1; // the highest squared correlation, with the correlation's sign
    for (uint32_t i = 0; i < count; ++i) {
        const float common = product(patch, entries[i].patch);
        // Squares keep their sign, so the root is needed only once, at the end: a product of -30
        // with energies 50 and 72 gives -0.25, hence -0.5.
        const float square = common * std::fabs(common) / (energy * entries[i].energy);
        if (square > best) // false for NaN, which a patch without contrast gives
            best = square;
    }
    return std::copysign(std::sqrt(std::fabs(best)), best);
}

} // namespace

myrPatch myrVerifierExtract(const myrImage& image, const myrRect& window)
{
    constexpr uint32_t side = myrPatch::side;
    myrPatch patch = {};
    // Windows under 16 pixels are widened and, at the edge, moved back: x = 630 in a width of 640
    // becomes 624. If the image is too small, the patch stays zero and later gets a confidence of
    // 0.5.
    const uint32_t width = std::max(window.w, side), height = std::max(window.h, side);
    if (width > image.width || height > image.height)
        return patch;
    const uint8_t* pixels = image.plane[0] +
                            size_t(std::min(window.y, image.height - height)) * image.stride +
                            std::min(window.x, image.width - width);
    uint32_t stride = image.stride;
    uint8_t reduced[myrPatch::size];
    if (width != side || height != side) {
        nmbScaleDownBLu8(pixels, width, height, stride, reduced, side, side, side);
        pixels = reduced;
        stride = side;
    }
    int32_t sum = 0;
    for (uint32_t i = 0; i < myrPatch::size; ++i)
        sum += pixels[i / side * stride + i % side];
    // Subtracting the mean makes patches independent of brightness. Halving keeps the values in 16
    // bits: a single 255 among zeros gives 65025, halved 32512.
    for (uint32_t i = 0; i < myrPatch::size; ++i)
        patch.values[i] =
            int16_t((int32_t(myrPatch::size) * pixels[i / side * stride + i % side] - sum) >> 1);
    return patch;
}

// When its list is full, a positive patch is dropped but reported as true, a negative one as
// false.
bool myrPatchModelAdd(myrPatchModel& model, const myrPatch& patch, bool positive)
{
    uint32_t& count = positive ? model.positiveCount : model.negativeCount;
    if (count == (positive ? myrPatchModel::maxPositives : myrPatchModel::maxNegatives))
        return positive;
    (positive ? model.positives : model.negatives)[count++] = {positive, {}, patch, product(patch, patch), 0};
    return true;
}

// Compares distances, from 0 to 2: correlations of 0.9 with the object and 0.5 with others give
// 0.5 / (0.1 + 0.5), about 0.83.
float myrPatchModelConfidence(const myrPatchModel& model, const myrPatch& patch)
{
    const float energy = product(patch, patch);
    const float toObject = 1 - closest(model.positives, model.positiveCount, patch, energy);
    const float toOthers = 1 - closest(model.negatives, model.negativeCount, patch, energy);
    return toObject + toOthers > 0 ? toOthers / (toObject + toOthers) : 0.5f;
}

// Needs examples of both kinds. A confidence exactly at the threshold is undecided as well.
myrClassification myrPatchModelClassify(const myrPatchModel& model, const myrPatch& patch)
{
    if (!model.positiveCount || !model.negativeCount)
        return {myrClass::undecided, 0};
    const float margin = myrPatchModelConfidence(model, patch) - model.positiveThreshold;
    return {margin > 0 ? myrClass::object : margin < 0 ? myrClass::other : myrClass::undecided, margin};
}

myrClassification myrVerifierCheckBox(const myrPatchModel& model, const ImagePyramidGaussian& scales,
                                      const myrRect& box, zunSize2D modelWindow)
{
    const auto [scale, window] = myrScaleSpaceMap(scales, box, modelWindow.width);
    return myrPatchModelClassify(model, myrVerifierExtract(scales[scale].image, window));
}

// Only the first myrMaxVerified detections are looked at, so their order matters. Undecided ones
// are dropped too; those that remain have their margin, above 0, as score.
void myrVerifierCheckCandidates(const myrPatchModel& model, const ImagePyramidGaussian& scales,
                                std::vector<DetectionScaleResult>& detections)
{
    if (detections.size() > myrMaxVerified)
        detections.resize(myrMaxVerified);
    std::erase_if(detections, [&](DetectionScaleResult& detection) {
        const auto [result, margin] =
            myrPatchModelClassify(model, myrVerifierExtract(scales[detection.scale].image, detection.window));
        detection.score = margin;
        return result != myrClass::object;
    });
}
