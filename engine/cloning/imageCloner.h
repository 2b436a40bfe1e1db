// Pastes an object on an OpenCL device: a GPU, or a CPU where there is none. Each call paints one band of the
// target's rows.
#pragma once

#include "engine/base/openCl.h"
#include "engine/cloning/cloningHandle.h"

#include <array>

namespace TARU {

struct ImageCloner : ClWorker {};

extern const char* const imageClonerSource;

// Returns null without an OpenCL device, or when it can't build the kernel.
std::unique_ptr<ImageCloner> taruImageCloningCreateG();

// Does the same as taruImageCloningRun. Returns false on failure: the band must then be painted by
// taruImageCloningRun. After an error in a transfer or in the kernel, the kernel is released and all later
// calls fail.
bool taruImageCloningRunG(const _Image& target, uint32_t band, const CloningHandle& handle,
                          ImageCloner& cloner);

// The size of a work group along x and y, for a device that takes at most "most" work items in a group.
std::array<size_t, 2> workGroupSize(size_t most);

} // namespace TARU
