// Types that all classes of the engine share: images, rectangles, modes and status values.
#ifndef TARU_TYPES_H
#define TARU_TYPES_H

#include <cstdint>

namespace TARU {

enum ColorFormat : uint32_t {
    TARU_COLOR_LUMA = 0,
    // Two names for 4:2:0: a luma plane, then a plane of interleaved chroma at half the width and height. All
    // classes treat both formats alike, as it doesn't matter to them whether Cb or Cr comes first.
    TARU_COLOR_LUMA_CHROMA = 1,
    TARU_COLOR_LUMA_CHROMA_ALT = 2,
    TARU_COLOR_PACKED = 3, // no class accepts the packed formats
    TARU_COLOR_PACKED_ALT = 4,
    TARU_COLOR_FOUR_CHANNELS = 5 // interleaved, 8 bits each
};

struct _ImageDimension {
    uint32_t width;
    uint32_t height;
    uint32_t stride;         // bytes from one row to the next, in all planes; 0 for packed rows
    uint32_t planeStride[3]; // the stride of each plane, when they differ; else all 0
    uint32_t planeOffset[2]; // gap in bytes before the second and before the third plane
};

// A client's image. The engine never frees the pixels.
struct _Image {
    uint8_t* data;
    _ImageDimension dimension;
    ColorFormat format;
    uint32_t channels; // interleaved in the first plane: 4 for TARU_COLOR_FOUR_CHANNELS, else 1
};

struct _Rect {
    int32_t x;
    int32_t y;
    int32_t width;
    int32_t height;
};

// The processors on which features may run. A feature uses those for which it has code, and the CPU instead
// of missing ones. There are three exceptions: without a DSP, no tracker can be created in
// TARU_MODE_DSP_ONLY; in TARU_MODE_GPU_ONLY, segmentation fails when the GPU can't allocate its buffers; and
// cloning uses a GPU in every mode.
//
// While a GPU is used for the first time in a process, only the main thread may end it, by exit() or by
// returning from main(), and only if that thread has loaded the library: after a dlopen() on another thread
// the process can crash.
//
// On a machine without a DSP use TARU_MODE_CPU: in TARU_MODE_DEFAULT each new tracker logs an error about it.
enum OperationMode : uint32_t {
    TARU_MODE_DEFAULT = 0,
    TARU_MODE_CPU = 1,
    TARU_MODE_DSP_GPU = 2,
    TARU_MODE_DSP = 3,
    TARU_MODE_CPU_ONLY = 33,
    TARU_MODE_DSP_ONLY = 34,
    TARU_MODE_GPU_ONLY = 35
};

enum _MemOption : uint32_t {
    TARU_MEM_HEAP = 0,
    TARU_MEM_DEVICE = 1 // shared with the GPU and the DSP
};

enum Status : uint32_t {
    TARU_SUCCESS = 0,
    TARU_ERROR_INTERNAL = 0xF0000001,
    TARU_ERROR_MALLOC = 0xF0000002,
    TARU_ERROR_INVALID_PARAM = 0xF0000003,
    TARU_ERROR_UNSUPPORTED = 0xF0000004, // an image's format, number of channels or size isn't supported
    TARU_ERROR_NO_CALLBACK = 0xF0000005, // an asynchronous call, but newInstance got no callback

    // Object tracker
    TARU_ERROR_OT_NO_OBJECTS = 0xF0000101,
    TARU_ERROR_OT_TOO_MANY_OBJECTS = 0xF0000102,
    TARU_ERROR_OT_REGISTRATION = 0xF0000103,
    TARU_ERROR_OT_RESULT_SIZE = 0xF0000104,  // the array for results is shorter than the list of objects
    TARU_ERROR_OT_OBJECT_INDEX = 0xF0000105, // a handle is unknown or listed twice
    TARU_ERROR_OT_QUEUE_FULL = 0xF0000106,
    TARU_ERROR_OT_SALIENCY = 0xF0000107,

    // Image cloning
    TARU_ERROR_ICC_SIZE = 0xF0002001,     // object and mask differ in size
    TARU_ERROR_ICC_NOT_INIT = 0xF0002002, // Run needs a successful Init
    TARU_ERROR_ICC_QUEUE_FULL = 0xF0002003,

    // Object removal
    TARU_ERROR_IRC_HANDLE = 0xF0004000,
    TARU_ERROR_IRC_SIZE = 0xF0004001, // image and mask differ in size
    TARU_ERROR_IRC_QUEUE_FULL = 0xF0004003,

    // Object segmentation
    TARU_ERROR_SEG = 0xF0020000
};

} // namespace TARU

#endif
