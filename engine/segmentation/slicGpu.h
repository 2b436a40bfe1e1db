// Computes the distances between clusters and pixels on an OpenCL device.
#pragma once

#include "engine/base/openCl.h"

#include <array>
#include <cstdint>

namespace TARU {

// A cluster in fixed point. The OpenCL kernel declares the same record.
struct SlicCluster {
    int32_t x0, y0, x1, y1; // the pixels for which it competes, without column x1 and row y1
    int32_t x, y;           // the centre, in 1/64 pixel
    int16_t l, a, b;        // the colour in 1/128, less the middle of its range
    int16_t unused;
};

// The distance between a pixel and a cluster is (colour >> 1 >> colourShift) + (mantissa * position >>
// positionShift). colour and position are sums of absolute differences; halving turns the colour's units of
// 1/128 into the position's of 1/64. The mantissa and the shifts give positions their weight, (compactness /
// step)^2, and let the distance fit 16 bits.
struct SlicWeight {
    uint32_t mantissa;
    uint32_t colourShift, positionShift;
};

// The device with its kernel.
struct SlicGpu : ClWorker {
    ~SlicGpu();
};

// Returns null when no supported device can be used. The log says why.
std::unique_ptr<SlicGpu> slicGpuInit();

// The distances in one picture. Each cluster has a block of (2 * step + 1) x (2 * step + 1) distances, the
// first of them from the pixel (SlicCluster::x0, SlicCluster::y0).
class SlicGpuDistances {
public:
    // Throws std::bad_alloc when the device can't allocate the buffers, or when there are 0 clusters.
    SlicGpuDistances(SlicGpu& gpu, int32_t width, int32_t height, int32_t step, size_t clusters,
                     const std::array<const int16_t*, 3>& planes);
    ~SlicGpuDistances();

    // start() returns at once; finish() waits for the distances. When one of them returns false, there are no
    // distances.
    bool start(const SlicCluster* clusters, const SlicWeight& weight);
    bool finish();

    // Returns the cluster's distances from the pixels in row y0 + y of the picture, beginning with column x0
    // (see SlicCluster).
    const uint16_t* row(size_t cluster, int32_t y) const
    {
        return blocks_ + (cluster * size_t(stride_) + size_t(y)) * size_t(stride_);
    }

private:
    bool write(const ClBuffer& buffer, const void* from, size_t size);

    const ClUse use_;
    SlicGpu& gpu_;
    const int32_t width_, stride_;
    const size_t count_;
    ClBuffer planes_[3], clusterBuffer_, blockBuffer_;
    ClEvent done_;
    const uint16_t* blocks_ = nullptr;
};

} // namespace TARU
