// The context from which every feature of the engine is created.
#ifndef TARU_CONTEXT_H
#define TARU_CONTEXT_H

#include "nimbro/export.h"
#include "taru/types.h"

namespace TARU {

// What the features are created from. It says on which processors they run.
class NIMBRO_API Context {
public:
    // Creates a context. Also calls nmbSetOperationMode(nmbModeCpuOnly), which applies to all nmb functions
    // of the process. Throws std::bad_alloc when there is no memory.
    static Context* newInstance(OperationMode mode);
    // Deletes a context; null is allowed. Features created from it stay usable. Always returns TARU_SUCCESS.
    static Status deleteInstance(Context* context);

    // Call deleteInstance instead of using delete.
    virtual ~Context() = 0;
};

} // namespace TARU

#endif
