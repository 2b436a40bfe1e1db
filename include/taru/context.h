// The context from which every feature of the engine is created.
#ifndef TARU_CONTEXT_H
#define TARU_CONTEXT_H

#include "nimbro/export.h"
#include "taru/types.h"

namespace TARU {

class NIMBRO_API Context {
public:
    // Also calls nmbSetOperationMode(nmbModeCpuOnly), which applies to all nmb functions of the process.
    static Context* newInstance(OperationMode mode);
    // Always returns TARU_SUCCESS; null is allowed. Features created from the context stay usable.
    static Status deleteInstance(Context* context);

    virtual ~Context() = 0;
};

} // namespace TARU

#endif
