// The one kind of context, for the features to read.
#pragma once

#include "taru/context.h"

namespace TARU {

class ContextImpl final : public Context {
public:
    explicit ContextImpl(OperationMode wanted) : mode(wanted) {}

    const OperationMode mode;
};

} // namespace TARU
