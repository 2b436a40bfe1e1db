#pragma once

#include <memory>

struct DeleteInstance {
    template <class Class>
    void operator()(Class* instance) const
    {
        Class::deleteInstance(instance);
    }
};
// An instance of one of the engine's classes, deleted as clients do it.
template <class Class>
using Owned = std::unique_ptr<Class, DeleteInstance>;
