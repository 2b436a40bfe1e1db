// The membrane on an OpenCL device: a GPU, or else what there is.
#pragma once

#include "engine/base/openCl.h"
#include "engine/cloning/cloningHandle.h"

#include <array>

namespace TARU {

struct ImageCloner : ClWorker {};

extern const char* const imageClonerSource;

// Null without OpenCL, or when the device doesn't take the kernel.
std::unique_ptr<ImageCloner> taruImageCloningCreateG();

// Does what taruImageCloningRun does. False when it couldn't; the target is then as before, and the cloner
// has no kernel any more.
bool taruImageCloningRunG(const _Image& target, uint32_t band, const CloningHandle& handle,
                          ImageCloner& cloner);

// Along x and y, for a device that takes at most "most" work items in a group.
std::array<size_t, 2> workGroupSize(size_t most);

} // namespace TARU
