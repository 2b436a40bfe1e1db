/*
 * Makes each context a ContextImpl that keeps the wanted mode, while nmbSetOperationMode is given
 * nmbModeCpuOnly whatever that mode is.
 */
#include "engine/base/context.h"

#include "nimbro.h"

namespace TARU {

Context::~Context() = default;

Context* Context::newInstance(OperationMode mode)
{
    Context* context = new ContextImpl(mode);
    nmbSetOperationMode(nmbModeCpuOnly);
    return context;
}

Status Context::deleteInstance(Context* context)
{
    delete context;
    return TARU_SUCCESS;
}

} // namespace TARU
