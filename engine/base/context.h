// The implementation behind TARU::Context: the features read their operation mode from it.
#pragma once

#include "taru/context.h"

namespace TARU {

class ContextImpl final : public Context {
public:
    explicit ContextImpl(OperationMode wanted) : mode(wanted) {}

    const OperationMode mode;
};

inline OperationMode modeOf(const Context& context)
{
    return static_cast<const ContextImpl&>(context).mode;
}

} // namespace TARU
