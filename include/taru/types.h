// What clients and features exchange: images, modes, rectangles and status values.
#ifndef TARU_TYPES_H
#define TARU_TYPES_H

#include <cstdint>

namespace TARU {

enum ColorFormat : uint32_t {
    TARU_COLOR_LUMA = 0,
    TARU_COLOR_LUMA_CHROMA = 1, // a luma plane, then a plane of chroma pairs, whichever comes first in them
    TARU_COLOR_LUMA_CHROMA_ALT = 2, // the same
    TARU_COLOR_PACKED = 3,          // one plane; no class takes this format or the next one
    TARU_COLOR_PACKED_ALT = 4,
    TARU_COLOR_FOUR_CHANNELS = 5 // interleaved, 8 bits each
};

struct _ImageDimension {
    uint32_t width;
    uint32_t height;
    uint32_t stride;         // bytes per row, 0 for packed rows
    uint32_t planeStride[3]; // the same for each plane; all 0 when stride says enough
    uint32_t planeOffset[2]; // extra bytes in front of the second and the third plane
};

// The pixels stay the client's.
struct _Image {
    uint8_t* data;
    _ImageDimension dimension;
    ColorFormat format;
    uint32_t channels; // interleaved in the first plane
};

struct _Rect {
    int32_t x;
    int32_t y;
    int32_t width;
    int32_t height;
};

// Where features run. Each takes those of these devices that it has code for, and the CPU for what is
// missing; only the tracker can't be created in TARU_MODE_DSP_ONLY without a DSP. Cloning uses a GPU in every
// mode. TARU_MODE_CPU is right for a machine without a DSP: it doesn't look for one, and so logs none
// missing.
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
    TARU_MEM_HEAP = 0,  // kept in RAM
    TARU_MEM_DEVICE = 1 // shareable with the GPU and the DSP
};

enum Status : uint32_t {
    TARU_SUCCESS = 0,
    TARU_ERROR_INTERNAL = 0xF0000001,
    TARU_ERROR_MALLOC = 0xF0000002,
    TARU_ERROR_INVALID_PARAM = 0xF0000003,
    TARU_ERROR_UNSUPPORTED = 0xF0000004, // colour format or number of channels
    TARU_ERROR_NO_CALLBACK = 0xF0000005, // an asynchronous call needs one from the instance's creation

    // Object tracker
    TARU_ERROR_OT_NO_OBJECTS = 0xF0000101,
    TARU_ERROR_OT_TOO_MANY_OBJECTS = 0xF0000102,
    TARU_ERROR_OT_REGISTRATION = 0xF0000103,
    TARU_ERROR_OT_RESULT_SIZE = 0xF0000104, // fewer results than objects
    TARU_ERROR_OT_OBJECT_INDEX = 0xF0000105,
    TARU_ERROR_OT_QUEUE_FULL = 0xF0000106,
    TARU_ERROR_OT_SALIENCY = 0xF0000107,

    // Image cloning
    TARU_ERROR_ICC_SIZE = 0xF0002001, // object and mask differ
    TARU_ERROR_ICC_NOT_INIT = 0xF0002002,
    TARU_ERROR_ICC_QUEUE_FULL = 0xF0002003,

    // Object removal
    TARU_ERROR_IRC_HANDLE = 0xF0004000,
    TARU_ERROR_IRC_SIZE = 0xF0004001, // image and mask differ
    TARU_ERROR_IRC_QUEUE_FULL = 0xF0004003,

    // Object segmentation
    TARU_ERROR_SEG = 0xF0020000
};

} // namespace TARU

#endif
