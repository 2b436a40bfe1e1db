// The distances of superpixels' clusters, computed on an OpenCL device.
#pragma once

#include "engine/base/openCl.h"

#include <array>
#include <cstdint>

namespace TARU {

// A cluster in the fixed point of its distances; the device reads the same record.
struct SlicCluster {
    int32_t x0, y0, x1, y1; // where it competes; the last two are outside
    int32_t x, y;           // with 6 bits behind the point
    int16_t l, a, b, unused;
};

// Distances are the sum of absolute differences in colour and, weighted, in position.
struct SlicWeight {
    uint32_t mantissa; // of the weight for positions
    uint32_t colourShift, positionShift;
};

// Set up once.
struct SlicGpu : ClWorker {
    ~SlicGpu();
};

// Null where there is no such device; the log says why.
std::unique_ptr<SlicGpu> slicGpuInit();

// One picture's distances. Each cluster has a block of (2 * step + 1) squared, with its own pixels from the
// first on.
class SlicGpuDistances {
public:
    // Throws std::bad_alloc when the device doesn't take so much, or nothing.
    SlicGpuDistances(SlicGpu& gpu, int32_t width, int32_t height, int32_t step, size_t clusters,
                     const std::array<const int16_t*, 3>& planes);
    ~SlicGpuDistances();

    // The first returns at once. After a failure there are no distances.
    bool start(const SlicCluster* clusters, const SlicWeight& weight);
    bool finish();

    const uint16_t* row(size_t cluster, int32_t y) const
    {
        return blocks + (cluster * size_t(stride) + size_t(y)) * size_t(stride);
    }

private:
    bool write(const ClBuffer& buffer, const void* from, size_t size);

    const ClUse use;
    SlicGpu& gpu;
    const int32_t width, stride;
    const size_t count;
    ClBuffer planes[3], clusterBuffer, blockBuffer;
    ClEvent done;
    const uint16_t* blocks = nullptr;
};

} // namespace TARU
