/*
 * Exported entry points of the two window trackers for three pixel types. All of them go through
 * track, which settles the stride, states what the DSP and the GPU need, checks the arguments and
 * calls the chosen kernel.
 */
#include "motion/functions.h"

using namespace nmb::motion;

namespace {

// The pack "box" is empty for the mean shift and has one pointer for conAdaTrack, so that one
// template serves both. An empty pack passes the null check below.
template <auto& portable, class T, class... Box>
auto track(Choice<portable> choice, const T* src, uint32_t width, uint32_t height, uint32_t stride,
           nmbRect* window, uint32_t maxIterations, float epsilon, Box*... box)
{
    // This comes first because the conditions below read the stride.
    defaultStride(stride, width * sizeof(T));
    choice.dspNeeds(width * height >= smallImage && (sizeof(T) > 1 || multiples(4, stride)));
    choice.gpuNeeds(src && window && multiples(16, src) && multiples(8, stride) &&
                    stride >= width * sizeof(T));
    using Result = decltype(choice.call(src, width, height, stride, window, maxIterations, epsilon, box...));
    // The row length is taken in 64 bits: 2^30 columns of 4 bytes would give 0 in 32 bits.
    if (!choice.accepts(src && window && (box && ...) && stride >= uint64_t(width) * sizeof(T)))
        return Result(0);
    return choice.call(src, width, height, stride, window, maxIterations, epsilon, box...);
}

} // namespace

// Pasting C to a function's name gives the portable kernel that its Choice is made for.
#define TRACK_WINDOWS(meanShift, conAdaTrack, T)                                                             \
    uint32_t meanShift(const T* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,              \
                       nmbRect* window, uint32_t maxIterations, float epsilon)                               \
    {                                                                                                        \
        return track(Choice<meanShift##C>(), src, srcWidth, srcHeight, srcStride, window, maxIterations,     \
                     epsilon);                                                                               \
    }                                                                                                        \
    int32_t conAdaTrack(const T* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,             \
                        nmbRect* window, uint32_t maxIterations, float epsilon, nmbOrientedBox* box)         \
    {                                                                                                        \
        return track(Choice<conAdaTrack##C>(), src, srcWidth, srcHeight, srcStride, window, maxIterations,   \
                     epsilon, box);                                                                          \
    }

TRACK_WINDOWS(nmbMeanShiftu8, nmbConAdaTracku8, uint8_t)
TRACK_WINDOWS(nmbMeanShifts32, nmbConAdaTracks32, int32_t)
TRACK_WINDOWS(nmbMeanShiftf32, nmbConAdaTrackf32, float)
