// What every feature is created from.
#ifndef TARU_CONTEXT_H
#define TARU_CONTEXT_H

#include "nimbro/export.h"
#include "taru/types.h"

namespace TARU {

class NIMBRO_API Context {
public:
    // Also sets the function interface to nmbModeCpuOnly.
    static Context* newInstance(OperationMode mode);
    // Returns TARU_SUCCESS, for null too. Features made from the context live on.
    static Status deleteInstance(Context* context);

    virtual ~Context() = 0;
};

} // namespace TARU

#endif
