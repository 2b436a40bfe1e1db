/*
 * Pairs names with OpenCV's resizing, pyramids, warps and remapping. For all but the remapping,
 * the size of the result is taken from the call's destination buffer, so OpenCV can write there
 * without allocating. Interpolation is fixed by a template argument or chosen from the call's
 * values while the closure is made. Buffer numbers differ between functions: the affine matrix
 * comes before the destination, the perspective one after it.
 */
#include "opencv.h"

namespace {

// Resizes the call's first buffer to the size of the second one.
template <int interpolation>
std::function<void()> resize(const variants::Call& call)
{
    return [a = mat(call, 0), b = mat(call, 1)] { cv::resize(a, b, b.size(), 0, 0, interpolation); };
}

std::function<void()> scale(const variants::Call& call)
{
    constexpr int ours[] = {cv::INTER_NEAREST, cv::INTER_LINEAR, cv::INTER_AREA};
    // The order in "ours" has to follow the call's numbers: 4 % 3 = 1 picks INTER_LINEAR.
    return [a = mat(call, 0), b = mat(call, 1), interpolation = ours[call.value(8) % 3]] {
        cv::resize(a, b, b.size(), 0, 0, interpolation);
    };
}

std::function<void()> pyramidDown(const variants::Call& call)
{
    // pyrDown() allows a result slightly off half the size: 641 columns may become 320 or 321.
    return [a = mat(call, 0), b = mat(call, 1)] { cv::pyrDown(a, b, b.size()); };
}

std::function<void()> pyramidUp(const variants::Call& call)
{
    // pyrUp() demands twice the size, give or take one for odd results: 320 may become 640 or 641.
    return [a = mat(call, 0), b = mat(call, 1)] { cv::pyrUp(a, b, b.size()); };
}

template <int channels, size_t matrix>
std::function<void()> perspective(const variants::Call& call)
{
    return [a = mat(call, 0, channels), b = mat(call, 1, channels), m = mat(call, matrix).reshape(1, 3)] {
        // WARP_INVERSE_MAP says that the matrix leads from the result to the source, so OpenCV
        // doesn't invert it.
        cv::warpPerspective(a, b, m, b.size(), cv::INTER_LINEAR | cv::WARP_INVERSE_MAP);
    };
}

template <int channels, int interpolation>
std::function<void()> affine(const variants::Call& call)
{
    // Six numbers in a row become a matrix of 2 x 3.
    return [a = mat(call, 0, channels), b = mat(call, 2, channels), m = mat(call, 1).reshape(1, 2)] {
        cv::warpAffine(a, b, m, b.size(), interpolation | cv::WARP_INVERSE_MAP);
    };
}

template <int channels, int interpolation>
std::function<void()> remap(const variants::Call& call)
{
    return [a = mat(call, 0, channels), b = mat(call, 1, channels), x = mat(call, 2), y = mat(call, 3)] {
        // Points outside the source become 0. "b" must have the size of the maps, as it is const
        // and can't be reallocated.
        cv::remap(a, b, x, y, interpolation, cv::BORDER_CONSTANT);
    };
}

std::function<void()> remapGrey(const variants::Call& call)
{
    // Values other than NIMBRO_INTERP_NEAREST get linear interpolation.
    return call.value(11) == NIMBRO_INTERP_NEAREST ? remap<1, cv::INTER_NEAREST>(call)
                                                   : remap<1, cv::INTER_LINEAR>(call);
}

// nmbScaleDownMNu8 has no peer: cv::INTER_AREA also shares pixels between two means.
const AddPeer all[] = {{"nmbScaleDownBy2u8_v2", resize<cv::INTER_AREA>},
                       {"nmbScaleDownBy4u8_v2", resize<cv::INTER_AREA>},
                       {"nmbScaleDown3To2u8", resize<cv::INTER_LINEAR>},
                       {"nmbScaleDownu8_v2", resize<cv::INTER_AREA>},
                       {"nmbScaleDownBLu8", resize<cv::INTER_LINEAR>},
                       {"nmbScaleDownNNu8", resize<cv::INTER_NEAREST>},
                       {"nmbScaleUpPolyu8", resize<cv::INTER_CUBIC>},
                       {"nmbScaleu8", scale},
                       {"nmbScaleDownBy2Gaussian5x5u8", pyramidDown},
                       {"nmbScaleDownBy2Gaussian5x5u8_v2", pyramidDown},
                       {"nmbScaleDownBy2Gaussian5x5f32", pyramidDown},
                       {"nmbScaleUpBy2Gaussian5x5u8_v2", pyramidUp},
                       {"nmbWarpPerspectiveu8_v2", perspective<1, 2>},
                       {"nmb3ChannelWarpPerspectiveu8_v2", perspective<3, 2>},
                       {"nmbTransformAffineClippedu8", affine<1, cv::INTER_LINEAR>},
                       {"nmb3ChannelTransformAffineClippedBCu8", affine<3, cv::INTER_CUBIC>},
                       {"nmbRemapu8", remapGrey},
                       {"nmbRemapRGBA8888BLu8", remap<4, cv::INTER_LINEAR>},
                       {"nmbRemapRGBA8888NNu8", remap<4, cv::INTER_NEAREST>}};

} // namespace
