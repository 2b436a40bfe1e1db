#pragma once

#include <memory>

struct DeleteInstance {
    template <class Class>
    void operator()(Class* instance) const
    {
        Class::deleteInstance(instance);
    }
};
// A pointer to an instance of one of the engine's classes, which it deletes as clients do.
template <class Class>
using Owned = std::unique_ptr<Class, DeleteInstance>;
